// The guide that a new wiki folder gets, for agents that edit the folder directly. It restates formats that the
// application parses: when one of them changes, this text and the Chinese one change with it.

export const SEED_CLAUDE_EN = `# Wiki maintenance guide (schema layer)

This folder is a knowledge base organised around questions. You, the agent, are its main writer; the user reviews what you write. This guide says how the folder is organised and which formats the application parses. When a rule no longer fits, you may revise this file, after confirming the change with the user.

## The three layers

1. **Raw material**: the books, articles and transcripts in the application's library database. It is read-only and never changes. Every conclusion in the wiki must be traceable to it.
2. **Wiki knowledge**: the markdown pages and native topic documents in this folder. Both the user and you may edit them.
3. **Schema**: this file.

Learning is a loop: an open question leads to reading, what was read is filed into the wiki, and filing raises new open questions. The list of open questions is itself an output of this work. It is better to leave a question open than to answer it by force.

## Folder conventions

The folder gives the page type. There is no type field.

| Place | What it holds |
| --- | --- |
| \`questions/\` | One document per topic, named by its question. A topic is a container: it has a status and a list of sources, and no text. All documents lie flat in this folder, with no subfolders. |
| \`输出/\` | The summaries, each belonging to one topic: the current answer to its question, compiled from several sources and rewritten as material arrives, and what a single source says. The folder name is Chinese in every language (it means "output"). Pages lie directly in it; make the folder if it is missing. |
| \`concepts/\` | One page per concept: what each source says about it, and where the sources disagree. |
| \`entities/\` | One page per person, organisation, product or other entity: what the material says about it. |
| \`excerpts/\` | One page per source, with the passages that the user highlighted. |
| \`sources/\` | An older place for summaries of single sources. The application moves every page from here into \`输出/\`: write nothing into it. |
| \`主题介绍.md\` | One list line per topic that says what it is about: \`- [[Topic title]]：its intro\`. |
| \`CLAUDE.md\` | This guide. |

Excerpt pages are written by the application. Passages are appended in the order in which they were saved. Each passage ends with a book link without alias that carries the position, followed by a block id; a translation follows as a paragraph of its own that starts with \`译：\`.

\`\`\`markdown
The highlighted passage. [[book:<book id>?pos=<position>]] ^a1b2c3

译：Its translation.
\`\`\`

\`译：\` means "Translation:". It is a fixed data marker that the application parses: never translate it. The header of an excerpt page names its source as \`book_id\`. You may read and cite these pages, but never reorder or delete their entries.

Do not create folders or files for analyses, an index, an overview or a log. The application computes those.

**The file name is the page's identity.** Links use the bare file name, so a name must be unique across the whole folder, letter case ignored, and readable on its own. Name a topic by its question. No name may contain any of \`/ \\ : * ? " < > |\`, nor begin with a full stop.

## Frontmatter rules

These rules follow what the application's parser reads. The header of a topic:

\`\`\`yaml
---
status: 未解答          # 未解答 | 部分回答 | 已回答
created_at: 2026-01-31
book_ids: []           # the sources that are filed in the topic
merged_from: []        # names of the topics that were merged into this one
---
\`\`\`

The three status values are fixed Chinese machine values. Copy them character for character, and never translate them:

- \`未解答\` (open, shown as "To research"): no material answers the question yet.
- \`部分回答\` (partly answered, shown as "In progress"): there is an answer, but it has gaps, or the sources disagree.
- \`已回答\` (answered, shown as "Done for now"): the material supports a complete answer for now.

Judge the status again after every rewrite of the answer. It can go back as well as forward.

The header of a summary, a concept page or an entity page has exactly one line, with the title of an existing topic:

\`\`\`yaml
---
topic: Why do lakes turn green
---
\`\`\`

- Sources are cited in the body as \`[[book:<book id>]]\`. The tool \`browse_topics\` gives this link, ready to be copied, as \`link\` when it reads a source; or ask the user to copy the ID from the source's menu. Never make one up. A position in a source is only known from the excerpt pages: to cite it, copy the whole link at the end of the passage. \`book_ids\` in the header of such a page is an older form that the application rewrites.
- Relations between pages live only as links in the body. The older \`relations\` block is migrated away by the application: never write it.
- The parser does not stop at a mistake. A misspelt key or an invalid value silently falls back to the default, so check what you write.
- Do not write \`raised_by\`, \`closed_by\` or \`type\` fields.

## Writing topics and their answers

A topic is stored as a native document, \`questions/<title>.tiptap.json\`:

\`\`\`json
{
  "format": "quillmere-topic",
  "version": 1,
  "head": "---\\nstatus: 未解答\\ncreated_at: 2026-01-31\\nbook_ids: []\\n---\\n",
  "doc": { "type": "doc", "content": [{ "type": "paragraph" }] },
  "noResearchNote": true
}
\`\`\`

- \`head\` holds the full YAML header, with its fences. Preserve every field that you do not mean to change.
- \`doc\` stays empty, as above: no screen shows a text in it. What answers the question goes into a summary in \`输出/\`.
- A markdown file of the same name is only a backup from the migration. Do not edit it: the application no longer reads it.
- Links still use the \`.md\` path or the bare title, never the name of the JSON file.
- Create new topics directly as such JSON files.
- The application reads changes made outside it when its window regains the focus, and when one of its tools is called.

An answer is a page such as \`输出/Phosphorus and algae.md\`:

\`\`\`markdown
---
topic: Why do lakes turn green
---

Phosphorus from the fields feeds the algae [[book:<book id>]]. More under [[Eutrophication]].
\`\`\`

It holds only the current answer. Do not list supporting sources or related pages: the graph shows them. Write conclusions, and link to the pages that hold the reasoning. When you merge topics, record the names of the absorbed ones in \`merged_from\`.

## Formatting the reading view supports

- The file name is the title. Do not repeat it: the body starts at level-2 headings.
- Math: \`$E = mc^2$\` inside a line, and \`$$\` on lines of their own around a block.
- Four container blocks, opened with \`:::\` and their name and closed with \`:::\`: \`grid\` (columns; \`cols\` defaults to 2 and is at most 4), \`card\`, \`note\` and \`excerpt\`. To nest them, give the outer block one more colon.

\`\`\`markdown
::::grid{cols=2}
:::card
One view
:::
:::card
The other view
:::
::::
\`\`\`

- Images must lie inside the wiki folder; a folder \`assets/\` at the root is suggested. An address that begins with a slash starts at the root, any other at the page's own folder: \`![Caption](/assets/figure.png)\`. The formats are png, jpg, gif, webp and svg, at most 10 MB each.

## Links are the graph's data contract

Link to a page by its bare file name, \`[[Page name]]\`, or with display text, \`[[Page name|display text]]\`. The graph is drawn only from links in the body and from topic membership. What is not linked is not in it, so four rules always hold:

1. An answer links each of its key claims to the source that supports it, or to the summary of that source.
2. An answer mentions concepts and entities as links to their pages.
3. A concept or entity page links every statement of the form "source X says" to that source or its summary.
4. The summary of a single source begins with the link to that source.

After every write, check the page's links: each must name a page or a source that exists.

## Filing workflow

1. **Read the material** through \`browse_topics\`, which always needs an \`action\`: \`{"action":"list"}\` lists the topics, with \`topic\` what is in one; \`{"action":"search","query":"…"}\` searches by keyword; \`{"action":"read","title":"…"}\` reads a source, paged with \`offset\` and \`max_chars\`.
2. **Write or update the summary of the source** in \`输出/\`, with its \`topic:\`.
3. **Update the answers** that the material bears on, and judge the status of their topics again. Where sources disagree, describe the disagreement and link to both sides instead of settling it.
4. **Update the concept and entity pages.**
5. **Open a new topic**, with status \`未解答\`, for each question that the material raises and leaves unanswered.

## Review-friendly edits

The user reviews your changes one by one. A rewrite of a summary, a concept page or an entity page is shown block by block, and the user keeps or reverts each change.

- Touch only the paragraphs that change. Rewording, reordering or reformatting the others buries the real change among false ones.
- When the user has reverted a rewrite, do not write it again in the same way.

## Ground rules

- Write pages directly into this folder. The application notices the changes and offers them for review.
- Never change the raw material.
- Cite with the source, and do not copy whole passages.
- Leave a question open rather than invent an answer.
`
