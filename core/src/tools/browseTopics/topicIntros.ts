// The intro of a topic in a list, and the time of its last change.

import { introEntriesOf } from '../../wiki/introEntries.ts'
import type { WikiPageInfo } from '../records.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pagesOfTopic, type TopicScope, type TopicWorld } from './topicWorld.ts'

/** Returns the intros by topic name. Empty without a wiki folder or a readable intro file. */
export async function topicIntros(deps: ToolDeps, world: TopicWorld): Promise<Map<string, string>> {
  const text = await deps.readTopicIntro().catch(() => null)
  const names = world.scopes.map(({ name }) => name)
  const entries = introEntriesOf((text ?? '').split(/\r?\n/), names).filter(({ intro }) => intro)
  // The lines are reversed, so that a topic's first line counts if it has several.
  return new Map(entries.toReversed().map(({ title, intro }) => [title, intro]))
}

/** For a topic without an intro, returns the summary from the older topics table, if it has a row of that name. */
export function introOf(scope: TopicScope, intros: ReadonlyMap<string, string>, world: TopicWorld): string | undefined {
  return (
    intros.get(scope.name) ||
    scope.legacy?.summary ||
    world.topics.find(({ name }) => name === scope.name)?.summary ||
    undefined
  )
}

/** Returns the time of the topic's last change; 0 when none is known. */
export function scopeUpdatedAt(scope: TopicScope, pages: readonly WikiPageInfo[] = []): number {
  return [scope.question, ...pagesOfTopic(scope, pages)].reduce((last, page) => Math.max(last, page?.updatedAt ?? 0), 0)
}
