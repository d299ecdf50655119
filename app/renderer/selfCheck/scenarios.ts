// The scenarios and rules of the self-check.

/** The visible state of the page at one moment. */
export type StateSnapshot = Record<string, string>

export interface Scenario {
  id: string
  description: string
  probe: boolean
}

export interface Rule {
  id: string
  description: string
  /** The scenarios to which the rule applies; null means all. */
  onlyScenarios: readonly string[] | null
  /** Returns a description of the fault, or null. */
  check: (state: StateSnapshot) => string | null
}

export const scenarios: readonly Scenario[] = [
  { id: 'bookshelf-loads', description: 'Bookshelf loads with title and import button visible', probe: false },
  { id: 'no-js-errors', description: '🔍 Initial load shows no JS errors', probe: true },
]

export const rules: readonly Rule[] = [
  {
    id: 'has-content',
    description: 'Page has content, not blank',
    onlyScenarios: null,
    check: (state) => (state['has-content'] === 'true' ? null : 'Page content is empty'),
  },
  {
    id: 'bookshelf-visible',
    description: 'Bookshelf title is visible',
    onlyScenarios: ['bookshelf-loads'],
    check: (state) => (state['has-bookshelf'] === 'true' ? null : 'Bookshelf title not found'),
  },
  {
    id: 'import-btn-visible',
    description: 'Import button is visible',
    onlyScenarios: ['bookshelf-loads'],
    check: (state) => (state['has-import-btn'] === 'true' ? null : 'Import button not found'),
  },
  {
    id: 'no-js-errors',
    description: 'No unhandled JS errors',
    onlyScenarios: ['no-js-errors'],
    check: (state) => (state['js-errors'] === '0' ? null : `Found ${state['js-errors']} JS errors`),
  },
]
