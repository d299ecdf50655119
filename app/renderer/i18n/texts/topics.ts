/*
 * Supplies the Chinese and English wording for working with topics: listing, creating, renaming
 * and deleting them, filing sources under them, and reporting how those actions and the migrations
 * of older data went. It is data only, with general labels at the top level and the rest nested by
 * dialog, menu or screen area. Where English wording depends on a number, en holds a one form and
 * an other form chosen by {{count}}, while zh stays a single string. The final "as const satisfies
 * Texts" checks the shape without losing the exact keys and strings.
 */
import type { Texts } from '../text.ts'

/**
 * Some texts are joined on screen, so their edge spaces matter: deleteDialog.outputs ends with a
 * space in English and deleteOutput.backlinks starts with one, while Chinese needs none after its
 * full stop. Bold tags must stay paired in each language and plural form. The materials texts vary
 * by one or many topics deleted, and by whether sources fall back to Unsorted: count 3 with
 * exclusive 2 reads "Its 3 sources won't be deleted", then "2 of them will go back to Unsorted".
 * The one form omits {{exclusive}}, because the single source is the one meant. A doubled
 * backslash shows as one.
 */
export default {
  cancel: { zh: '取消', en: 'Cancel' },
  confirm: { zh: '确定', en: 'OK' },
  undo: { zh: '撤销', en: 'Undo' },
  undoFailed: { zh: '撤销失败', en: "Couldn't undo" },
  unclassified: { zh: '未归类', en: 'Unsorted' },
  listSeparator: { zh: '、', en: ', ' },
  newTopic: { zh: '新建主题', en: 'New topic' },
  open: { zh: '打开', en: 'Open' },
  delete: { zh: '删除', en: 'Delete' },
  deleting: { zh: '删除中…', en: 'Deleting…' },
  selectItem: { zh: '选择：{{title}}', en: 'Select: {{title}}' },
  actionsFor: { zh: '主题操作：{{title}}', en: 'Topic actions: {{title}}' },
  more: { zh: '更多', en: 'More' },
  pinned: { zh: '已固定到侧栏', en: 'Pinned to sidebar' },
  untitledSource: { zh: '未命名资料', en: 'Untitled source' },
  selectGroup: { zh: '选择本组', en: 'Select group' },
  createIn: { zh: '在「{{label}}」新建', en: 'New in “{{label}}”' },
  emptyGroup: { zh: '暂无', en: 'None yet' },
  allTopics: { zh: '全部主题', en: 'All topics' },
  pageKind: {
    question: { zh: '主题', en: 'Topic' },
    excerpt: { zh: '摘录', en: 'Excerpt' },
    concept: { zh: '概念', en: 'Concept' },
    entity: { zh: '实体', en: 'Entity' },
    output: { zh: '总结', en: 'Summary' },
    page: { zh: '页面', en: 'Page' },
  },
  knowledgeName: {
    empty: {
      zh: '名字就是这一页的身份，全库唯一。',
      en: "The name is this page's identity and must be unique across the wiki.",
    },
    illegal: {
      zh: '名字不能包含 / \\ : * ? " < > | ，也不能以 . 开头',
      en: 'Names can\'t contain / \\ : * ? " < > | or start with .',
    },
    tooLong: { zh: '名字最多 {{max}} 个字', en: 'Names can be up to {{max}} characters' },
    reserved: {
      zh: '这个名字留给规范文件了，换一个吧',
      en: 'This name is reserved for the wiki guide file. Choose another.',
    },
    exists: { zh: '库里已有{{label}}「{{title}}」。', en: '{{label}} “{{title}}” already exists.' },
    taken: {
      zh: '「{{title}}」已经是一个{{label}}的名字。页面名字全库不能重复，换一个吧。',
      en: '“{{title}}” is already used by an existing {{label}}. Page names must be unique across the wiki. Choose another.',
    },
    new: {
      zh: '会新建{{label}}「{{name}}」，建好直接打开编辑。',
      en: 'A new {{label}} “{{name}}” will be created and opened for editing.',
    },
  },
  errors: {
    createPageFailed: { zh: '新建页面失败，请重试', en: "Couldn't create the page. Try again." },
    createExcerptFailed: { zh: '新建摘录页失败，请重试', en: "Couldn't create the excerpt page. Try again." },
    createOutputFailed: { zh: '新建总结失败，请重试', en: "Couldn't create the summary. Try again." },
    titleRule: {
      zh: '标题不能包含 / \\ : * ? " < > | ，也不能以 . 开头',
      en: 'Titles can\'t contain / \\ : * ? " < > | or start with .',
    },
    introExists: {
      zh: '「{{title}}」已有主题介绍，没有改动。刚写的这句未保存：',
      en: '“{{title}}” already has an intro, which was kept. This one was not saved:',
    },
    introNotSaved: { zh: '「{{title}}」的主题介绍没能保存：', en: "The intro of “{{title}}” couldn't be saved:" },
    gotIt: { zh: '知道了', en: 'Got it' },
    noFreeFileName: { zh: '「{{title}}」找不到能落脚的文件名', en: "Couldn't find a free file name for “{{title}}”" },
    renameCutOff: {
      zh: '「{{from}}」改名为「{{to}}」时意外中断，新旧页面都还在',
      en: 'Renaming “{{from}}” to “{{to}}” was interrupted. Both pages are kept.',
    },
    linksNotRewritten: {
      zh: '「{{title}}」已改名，但有 {{count}} 个页面没能更新，里面还是旧名字',
      en: {
        one: "“{{title}}” was renamed, but {{count}} page couldn't be updated and still uses the old name",
        other: "“{{title}}” was renamed, but {{count}} pages couldn't be updated and still use the old name",
      },
    },
    caseOnly: { zh: '暂不支持只改大小写', en: "Changing only letter case isn't supported yet" },
    pageNameTaken: { zh: '已有同名页面「{{title}}」', en: 'A page named “{{title}}” already exists' },
    topicNameTaken: { zh: '已有同名主题「{{title}}」', en: 'A topic named “{{title}}” already exists' },
    oneTopicPerSource: { zh: '一份资料只能属于一个主题', en: 'A source can belong to only one topic' },
    titleEmpty: { zh: '标题不能为空', en: "Title can't be empty" },
    titleTooLong: { zh: '标题太长了，请缩短一些', en: 'This title is too long. Shorten it.' },
    titleMeansUnsorted: {
      zh: '这个名字留给不在任何主题里的资料，请换一个',
      en: 'This name is reserved for sources in no topic. Choose another.',
    },
    titleIllegalChars: { zh: '标题不能包含 / \\ : * ? " < > |', en: 'Titles can\'t contain / \\ : * ? " < > |' },
    titleLeadingDot: { zh: '标题不能以 . 开头', en: "Titles can't start with ." },
    createTopicFailed: { zh: '新建主题失败，请重试', en: "Couldn't create the topic. Try again." },
  },
  edited: {
    today: { zh: '今天', en: 'Today' },
    daysAgo: { zh: '{{count}} 天前', en: { one: '{{count}} day ago', other: '{{count}} days ago' } },
    weeksAgo: { zh: '{{count}} 周前', en: { one: '{{count}} week ago', other: '{{count}} weeks ago' } },
  },
  addMaterials: {
    inOtherTopic: { zh: '已在其他主题', en: 'In another topic' },
    title: { zh: '添加资料到「{{topic}}」', en: 'Add sources to “{{topic}}”' },
    description: {
      zh: '从已有资料里挑；已在其他主题的会从原主题移过来。',
      en: 'Pick from your existing sources. Sources in another topic will be moved here.',
    },
    search: { zh: '搜索资料', en: 'Search sources' },
    empty: { zh: '没有可添加的资料', en: 'No sources to add' },
    importNew: { zh: '导入新资料', en: 'Import new source' },
    add: { zh: '添加', en: 'Add' },
  },
  assign: {
    noChange: { zh: '没有变化', en: 'No changes' },
    added: { zh: '已放进「{{topic}}」', en: 'Added to “{{topic}}”' },
    movedFrom: { zh: '已放进「{{topic}}」，并从原主题移出', en: 'Moved to “{{topic}}” from its previous topic' },
    removed: { zh: '已移出主题，资料回到了「未归类」', en: 'Removed from topic. Moved back to Unsorted.' },
    failed: { zh: '放进主题失败，请重试', en: "Couldn't add to topic. Try again." },
    title: { zh: '放进主题', en: 'Add to topic' },
    descriptionOne: {
      zh: '「{{title}}」只能放进一个主题，放进新主题会从原主题移出。',
      en: '“{{title}}” can be in only one topic. Adding it to a new topic removes it from the previous one.',
    },
    descriptionMany: {
      zh: '选中的资料只能放进一个主题，放进新主题会从原主题移出。',
      en: 'Each selected source can be in only one topic. Adding them to a new topic removes them from their previous one.',
    },
    search: { zh: '搜索主题', en: 'Search topics' },
    pickLabel: { zh: '放进哪个主题', en: 'Choose a topic' },
    noTopic: { zh: '不放进任何主题（未归类）', en: 'No topic (Unsorted)' },
    noMatch: { zh: '没有匹配的主题', en: 'No matching topics' },
    createdWith: {
      zh: '已新建主题并放入 {{count}} 份资料',
      en: { one: 'Created topic with {{count}} source', other: 'Created topic with {{count}} sources' },
    },
    undoCreateFailed: { zh: '撤销失败，请手动删除', en: "Couldn't undo. Delete it manually." },
  },
  inlineTitle: {
    rename: { zh: '重命名：{{title}}', en: 'Rename: {{title}}' },
    renameFailed: { zh: '重命名失败，请重试', en: "Couldn't rename. Try again." },
    nameLabel: { zh: '主题名称', en: 'Topic name' },
    renaming: { zh: '正在重命名', en: 'Renaming' },
    openNamed: { zh: '打开：{{title}}', en: 'Open: {{title}}' },
  },
  legacyBanner: {
    label: { zh: '旧分组', en: 'Old groups' },
    body: {
      zh: '<b>书库里还有合并前的旧分组</b>，是之前的整理成果。可以把它们转成「待研究」主题，资料会一起放进去。',
      en: '<b>Your library still has groups from before the merge</b> — your earlier organizing work. You can turn them into “To research” topics, with their sources included.',
    },
    pick: { zh: '选择要转的分组', en: 'Choose groups to convert' },
    later: { zh: '以后再说', en: 'Not now' },
  },
  menu: {
    unpin: { zh: '从侧栏取消固定', en: 'Unpin from sidebar' },
    pin: { zh: '固定到侧栏', en: 'Pin to sidebar' },
    status: { zh: '状态', en: 'Status' },
    rename: { zh: '重命名', en: 'Rename' },
    delete: { zh: '删除主题', en: 'Delete topic' },
  },
  newTopicDialog: {
    nameLabel: { zh: '主题名称', en: 'Topic name' },
    namePlaceholder: { zh: '主题名称：一个你想弄清楚的问题', en: 'Topic name: a question you want to figure out' },
    introLabel: { zh: '主题简介', en: 'Topic intro' },
    introPlaceholder: {
      zh: '主题简介：研究什么问题、关注什么、不关注什么',
      en: "Topic intro: what you're researching, what to focus on, what to skip",
    },
    create: { zh: '创建', en: 'Create' },
  },
  renameDialog: {
    title: { zh: '重命名主题', en: 'Rename topic' },
    description: { zh: '链到这个主题的页面会一起改过来。', en: 'Pages that link to this topic will be updated too.' },
  },
  deleteDialog: {
    outputs: {
      zh: '归属它的 <b>{{count}} 篇总结、概念、实体</b>会一起删除。',
      en: {
        one: '<b>{{count}} summary, concept or entity page</b> filed under it will also be deleted. ',
        other: '<b>{{count}} summary, concept and entity pages</b> filed under it will also be deleted. ',
      },
    },
    materialsOne: {
      zh: '里面的 <b>{{count}} 份资料不会删</b>，只是不再属于这个主题。',
      en: {
        one: "Its <b>{{count}} source won't be deleted</b>; it just won't belong to this topic anymore.",
        other: "Its <b>{{count}} sources won't be deleted</b>; they just won't belong to this topic anymore.",
      },
    },
    materialsOneExclusive: {
      zh: '里面的 <b>{{count}} 份资料不会删</b>，只是不再属于这个主题，其中 {{exclusive}} 份会回到未归类。',
      en: {
        one: "Its <b>{{count}} source won't be deleted</b>; it just won't belong to this topic anymore, and it will go back to Unsorted.",
        other:
          "Its <b>{{count}} sources won't be deleted</b>; they just won't belong to this topic anymore. {{exclusive}} of them will go back to Unsorted.",
      },
    },
    materialsMany: {
      zh: '里面的 <b>{{count}} 份资料不会删</b>，只是不再属于这些主题。',
      en: {
        one: "Their <b>{{count}} source won't be deleted</b>; it just won't belong to these topics anymore.",
        other: "Their <b>{{count}} sources won't be deleted</b>; they just won't belong to these topics anymore.",
      },
    },
    materialsManyExclusive: {
      zh: '里面的 <b>{{count}} 份资料不会删</b>，只是不再属于这些主题，其中 {{exclusive}} 份会回到未归类。',
      en: {
        one: "Their <b>{{count}} source won't be deleted</b>; it just won't belong to these topics anymore, and it will go back to Unsorted.",
        other:
          "Their <b>{{count}} sources won't be deleted</b>; they just won't belong to these topics anymore. {{exclusive}} of them will go back to Unsorted.",
      },
    },
    titleMany: {
      zh: '删除 {{count}} 个主题？',
      en: { one: 'Delete {{count}} topic?', other: 'Delete {{count}} topics?' },
    },
    titleOne: { zh: '删除主题「{{title}}」？', en: 'Delete topic “{{title}}”?' },
    listLabel: { zh: '要删除的主题', en: 'Topics to delete' },
    rest: { zh: '以及另外 {{count}} 个', en: { one: 'and {{count}} more', other: 'and {{count}} more' } },
  },
  deleteOutput: {
    title: { zh: '删除总结「{{title}}」？', en: 'Delete summary “{{title}}”?' },
    irreversible: { zh: '删除后无法在应用里恢复。', en: "This can't be undone in the app." },
    backlinks: {
      zh: '有 {{count}} 个页面链接到它，删除后这些链接会失效。',
      en: {
        one: ' {{count}} page links to it, and that link will break.',
        other: ' {{count}} pages link to it, and those links will break.',
      },
    },
  },
  migrateGroups: {
    title: { zh: '把旧分组转成主题', en: 'Convert old groups to topics' },
    description: {
      zh: '勾选的分组会变成「待研究」主题，里面的资料自动放进去，资料本身不移动、不复制。已经在别的主题里的资料，会同时出现在两个主题。',
      en: "Selected groups become “To research” topics with their sources added. Sources aren't moved or copied. Sources already in another topic will appear in both.",
    },
    empty: { zh: '空分组', en: 'Empty group' },
    confirm: { zh: '转成待研究主题', en: 'Convert to “To research” topics' },
  },
  header: {
    navLabel: { zh: '主题导航', en: 'Topic navigation' },
    topics: { zh: '主题', en: 'Topics' },
    statusFor: { zh: '研究状态：{{status}}', en: 'Research status: {{status}}' },
    status: { zh: '研究状态', en: 'Research status' },
    exitFocus: { zh: '退出整屏阅读', en: 'Exit focus mode' },
    exitFocusEsc: { zh: '退出整屏阅读（Esc）', en: 'Exit focus mode (Esc)' },
    escToExit: { zh: 'Esc 退出', en: 'Esc to exit' },
    map: { zh: '地图', en: 'Map' },
    deleteOutput: { zh: '删除这篇总结', en: 'Delete this summary' },
  },
  board: {
    label: { zh: '主题看板', en: 'Topic board' },
    expand: { zh: '展开「{{label}}」', en: 'Expand “{{label}}”' },
    dropHere: { zh: '拖到这里', en: 'Drop here' },
  },
  display: {
    layout: {
      folder: { zh: '文件夹', en: 'Folders' },
      list: { zh: '列表', en: 'List' },
      board: { zh: '看板', en: 'Board' },
    },
    boardNote: { zh: '看板按状态分列', en: 'Board columns are always by status' },
    listNote: { zh: '列表不分组', en: "List isn't grouped" },
    triggerLabel: { zh: '显示：{{layout}}', en: 'Display: {{layout}}' },
    trigger: { zh: '显示', en: 'Display' },
    options: { zh: '显示选项', en: 'Display options' },
    layoutLabel: { zh: '布局', en: 'Layout' },
    group: { zh: '分组', en: 'Grouping' },
    groupByStatus: { zh: '按状态', en: 'By status' },
    noGroup: { zh: '不分组', en: 'None' },
    sort: { zh: '排序', en: 'Sort' },
    sortRecent: { zh: '最近编辑', en: 'Last edited' },
    sortName: { zh: '名称', en: 'Name' },
    reset: { zh: '恢复默认', en: 'Reset to default' },
  },
  selectionBar: {
    label: { zh: '所选主题操作', en: 'Selected topic actions' },
    clear: { zh: '取消选择', en: 'Clear selection' },
    setStatus: { zh: '改状态', en: 'Set status' },
  },
  table: {
    noFilterMatch: { zh: '没有符合筛选的主题', en: 'No topics match the filter' },
    showAll: { zh: '全部显示', en: 'Show all' },
    label: { zh: '主题列表', en: 'Topic list' },
    selectAll: { zh: '全选', en: 'Select all' },
    statusFor: { zh: '状态：{{title}}', en: 'Status: {{title}}' },
  },
  home: {
    created: { zh: '已新建主题', en: 'Topic created' },
    statusChangedOne: { zh: '「{{title}}」改为{{status}}', en: '“{{title}}” set to {{status}}' },
    statusChangedMany: { zh: '已把所选主题改为{{status}}', en: 'Selected topics set to {{status}}' },
    statusPartialFailed: { zh: '部分主题没改成，请重试', en: "Some topics weren't updated. Try again." },
    statusFailed: { zh: '改状态失败，请重试', en: "Couldn't change the status. Try again." },
    deletedOne: {
      zh: '已删除主题「{{title}}」，资料都还在',
      en: 'Deleted topic “{{title}}”. Its sources are still in your library.',
    },
    deletedMany: {
      zh: '已删除 {{count}} 个主题，资料都还在',
      en: {
        one: 'Deleted {{count}} topic. Its sources are still in your library.',
        other: 'Deleted {{count}} topics. Their sources are still in your library.',
      },
    },
    restoreFailed: { zh: '恢复失败', en: "Couldn't restore" },
    deleteFailed: { zh: '删除主题失败，请重试', en: "Couldn't delete the topic. Try again." },
    bannerDismissed: { zh: '横幅已收起', en: 'Banner dismissed' },
    migrated: {
      zh: '已新建 {{count}} 个待研究主题，未归类从 {{before}} 份降到 {{after}} 份',
      en: {
        one: 'Created {{count}} “To research” topic. Unsorted sources went from {{before}} to {{after}}',
        other: 'Created {{count}} “To research” topics. Unsorted sources went from {{before}} to {{after}}',
      },
    },
    migratedWithSkipped: {
      zh: '已新建 {{count}} 个待研究主题，未归类从 {{before}} 份降到 {{after}} 份，{{skipped}} 个重名已跳过',
      en: {
        one: 'Created {{count}} “To research” topic. Unsorted sources went from {{before}} to {{after}}. Skipped {{skipped}} with duplicate names',
        other:
          'Created {{count}} “To research” topics. Unsorted sources went from {{before}} to {{after}}. Skipped {{skipped}} with duplicate names',
      },
    },
    migrateFailed: { zh: '转换失败，请重试', en: "Couldn't convert. Try again." },
    title: { zh: '主题', en: 'Topics' },
    navLabel: { zh: '主题首页导航', en: 'Topics navigation' },
    workspace: { zh: '工作台', en: 'Workspace' },
    unreadable: {
      zh: '有 {{count}} 个主题的文件读不出来，没有列出：{{titles}}',
      en: {
        one: "{{count}} topic isn't listed because its file couldn't be read: {{titles}}",
        other: "{{count}} topics aren't listed because their files couldn't be read: {{titles}}",
      },
    },
    rootHint: { zh: '选择知识库目录后，这里会列出你的学习主题。', en: 'Choose a wiki folder to see your topics here.' },
  },
  relationsMigration: {
    failed: {
      zh: '有页面的页头没能整理完，下次打开会再试',
      en: "Some page headers couldn't be updated. We'll try again next time you open the app.",
    },
  },
  knowledgeMigration: {
    done: { zh: '概念和实体已归到主题下', en: 'Concepts and entities are now filed under topics' },
    failed: {
      zh: '有概念或实体没能归到主题下，下次打开会再试',
      en: "Some concepts or entities couldn't be filed under a topic. They'll be retried next time.",
    },
  },
} as const satisfies Texts
