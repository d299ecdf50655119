// Every text of the interface, by namespace. The build replaces this file by one that parses a namespace when it is
// first used (see vite.config.ts), so it exports the one table and nothing else.

import agent from './texts/agent.ts'
import app from './texts/app.ts'
import common from './texts/common.ts'
import digest from './texts/digest.ts'
import editor from './texts/editor.ts'
import feeds from './texts/feeds.ts'
import importing from './texts/import.ts'
import map from './texts/map.ts'
import materials from './texts/materials.ts'
import page from './texts/page.ts'
import reader from './texts/reader.ts'
import settings from './texts/settings.ts'
import sidebar from './texts/sidebar.ts'
import time from './texts/time.ts'
import topics from './texts/topics.ts'
import workbench from './texts/workbench.ts'

export const catalogue = {
  common,
  sidebar,
  settings,
  time,
  editor,
  topics,
  map,
  workbench,
  materials,
  page,
  feeds,
  digest,
  reader,
  import: importing,
  app,
  agent,
}
