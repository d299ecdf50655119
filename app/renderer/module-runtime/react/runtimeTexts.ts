// The few texts that the runtime shows itself. The frame has no translation catalogue.

const MODULE_RUNTIME_TEXTS = {
  zh: {
    saveFailed: '文字保存失败',
    editLabel: '编辑文字内容',
    missingModule: (specifier: string) =>
      `暂未提供依赖：${specifier}。请使用已支持的组件，或把组件实现放在同一段代码中。`,
    noExport: '请使用 export default 或 export function Pattern() 导出要显示的组件',
  },
  en: {
    saveFailed: "Couldn't save the text",
    editLabel: 'Edit text',
    missingModule: (specifier: string) =>
      `Dependency not available: ${specifier}. Use a supported component, or put the component's implementation in the same code.`,
    noExport: 'Export the component to display with export default or export function Pattern()',
  },
}

/** Returns the texts in the language that the interface had when the frame was built. */
export function runtimeTexts() {
  const lang = document.querySelector<HTMLElement>('script[data-token]')?.dataset.lang
  return MODULE_RUNTIME_TEXTS[lang === 'en' ? 'en' : 'zh']
}
