/*
 * Follows one import into a topic from the opened dialog to the stored result. `Shell` renders
 * nothing and only hands the hook's latest return value to `imports`, so the test can call it from
 * outside React. The callbacks taken before closing and renaming must still work afterwards,
 * because they share one target object that the hook updates in place.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { renameTopic } from '../wiki/rename/renamePage.ts'
import { sourcesByTopic, topicFilesOf } from '../wiki/testing/testTopics.ts'
import { resetWiki } from '../wiki/testing/testWiki.ts'
import { type TopicImports, useTopicImports } from './useTopicImports.ts'

let imports: TopicImports

function Shell() {
  imports = useTopicImports()
  return null
}

test('new sources are in their topic at once, whatever page is shown, also if it was renamed meanwhile', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const wiki = await resetWiki(topicFilesOf({ Lakes: ['ice'], Rivers: ['delta'] }))
  const view = createRoot(document.createElement('div'))
  await act(async () => view.render(<Shell />))
  await act(async () => imports.importIntoTopic('questions/Lakes.md'))
  const { onImported, setDialogOpen } = imports // as the running import has them
  // Closing keeps the target in the state, so the hook goes on following renames. The rename below
  // changes the path in that same object from `questions/Lakes.md` to `questions/Ponds.md`.
  await act(async () => setDialogOpen(false))
  await renameTopic(wiki.root, 'questions/Lakes.md', 'Ponds')
  await onImported(['rain', 'fog'])
  expect(sourcesByTopic(wiki)).toEqual({ Ponds: ['ice', 'rain', 'fog'], Rivers: ['delta'] })

  // Without the topic's stored file the move has no destination, and the caller must learn of it
  // through a rejection.
  wiki.remove('questions/Ponds.tiptap.json')
  await expect(onImported(['mud'])).rejects.toThrow()
  await act(async () => view.unmount())
})
