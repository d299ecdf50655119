// A line of text to write in. TextField adds a label and an error, InputGroup an icon or a button inside.

import { Input as Base } from '@base-ui/react/input'
import type { ComponentProps } from 'react'
import { type Styled, textInput } from './classes.ts'
import { cn } from './cn.ts'

export function Input({ className, ...props }: Styled<ComponentProps<typeof Base>>) {
  return <Base className={cn(textInput, className)} {...props} />
}
