// The assistant's face as a still icon, shown before the words "Ask AI".

import { AssistantDisc } from '../ui/index.ts'

export function AskAiOrbIcon({ size = 12 }: { size?: number }) {
  return (
    <span className="block shrink-0" style={{ width: size, height: size }}>
      <AssistantDisc state="waiting" className="size-full" />
    </span>
  )
}
