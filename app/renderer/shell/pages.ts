// The pages behind the first screen, whose code is loaded after the first screen was painted.

import { onDemand } from '../widgets/onDemand.tsx'

export const FeedsPage = onDemand(async () => (await import('../inbox/FeedsPage.tsx')).FeedsPage)
export const MaterialsPage = onDemand(async () => (await import('../materials/MaterialsPage.tsx')).MaterialsPage)
export const OutputDocumentPage = onDemand(
  async () => (await import('../documents/OutputDocumentPage.tsx')).OutputDocumentPage,
)
export const QuestionsPage = onDemand(async () => (await import('../topics/home/QuestionsPage.tsx')).QuestionsPage)
export const ReaderPage = onDemand(async () => (await import('../reader/ReaderPage.tsx')).ReaderPage)
export const TopicPage = onDemand(async () => (await import('../topics/page/TopicPage.tsx')).TopicPage)

export function preloadPages(): void {
  for (const page of [MaterialsPage, QuestionsPage, FeedsPage, ReaderPage, TopicPage, OutputDocumentPage]) {
    // A page that fails to load is loaded again when it is opened, and then shows the error.
    page.preload().catch(() => {})
  }
}
