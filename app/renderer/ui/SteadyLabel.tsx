// A label that turns bold when chosen, and keeps the room for it, so that its neighbours stay where they are.

export function SteadyLabel({ text }: { text: string }) {
  return (
    <span className="inline-grid justify-items-center align-top">
      <span aria-hidden="true" className="invisible col-start-1 row-start-1 h-0 overflow-hidden font-semibold">
        {text}
      </span>
      <span className="col-start-1 row-start-1">{text}</span>
    </span>
  )
}
