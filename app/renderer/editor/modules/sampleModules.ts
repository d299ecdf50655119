// The modules that "Use example" puts into the code card, one for each format.

export const SAMPLE_HTML_MODULE = `<style>
  body { font: 15px system-ui, sans-serif; padding: 20px; color: #171717; }
  button { border: 1px solid #ddd; border-radius: 8px; padding: 8px 16px; background: white; cursor: pointer; }
  output { display: inline-block; min-width: 40px; text-align: center; font-size: 24px; }
</style>
<h3>计数器示例</h3>
<p>点击后自动保存，重新打开仍保留。</p>
<button id="minus" aria-label="减一">−</button>
<output id="count"></output>
<button id="plus" aria-label="加一">+</button>
<script>
  const api = window.quillmereModule
  const current = () => api.getState().count ?? 0
  const render = () => { document.getElementById("count").textContent = current() }
  document.getElementById("minus").addEventListener("click", () => api.setState({ count: current() - 1 }))
  document.getElementById("plus").addEventListener("click", () => api.setState({ count: current() + 1 }))
  window.addEventListener("quillmere:state", render)
  render()
</script>`

/**
 * Builds the source text of one timeline item, not an element: with `step` 2, the doubled braces
 * yield `step={2}`, a number in the finished TSX. The other arguments go in unescaped, so a `<` or
 * `{` in them would be read as JSX. This constant must stay above the sample, which calls it while
 * the file loads.
 */
const sampleStep = (step: number, date: string, title: string, content: string) => `      <TimelineItem step={${step}}>
        <TimelineHeader>
          <TimelineDate>${date}</TimelineDate>
          <TimelineTitle>${title}</TimelineTitle>
        </TimelineHeader>
        <TimelineIndicator />
        <TimelineSeparator />
        <TimelineContent>${content}</TimelineContent>
      </TimelineItem>`

/**
 * The three calls are filled in at load, so the value is complete TSX with no placeholder left.
 * `defaultValue={2}` is the number of the second step. The import path is plain text here and is
 * resolved only when the module runs. The compiler finds `max-w-md` and the other classes by
 * splitting this text.
 */
export const SAMPLE_REACT_MODULE = `import {
  Timeline,
  TimelineContent,
  TimelineDate,
  TimelineHeader,
  TimelineIndicator,
  TimelineItem,
  TimelineSeparator,
  TimelineTitle,
} from "@/components/reui/timeline"

export function Pattern() {
  return (
    <Timeline defaultValue={2} className="w-full max-w-md">
${sampleStep(1, 'March 2024', 'Project Initialized', 'The project was set up and work began.')}
${sampleStep(2, 'April 2024', 'Beta Release', 'A beta version went out to early testers.')}
${sampleStep(3, 'June 2024', 'Official Launch', 'The platform is now live for all users.')}
    </Timeline>
  )
}`
