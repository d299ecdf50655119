// Joins class names; where two set the same thing, the later one wins.

import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// The names that tokens.css adds: unknown ones would be taken for colours and dropped.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['chapter', 'dialog', 'topic', 'read', 'title', 'ui', 'small', 'tiny'],
      font: ['read'],
      radius: ['badge', 'control', 'menu', 'bar', 'dialog'],
      spacing: ['gutter'],
      shadow: ['menu', 'dialog', 'disc'],
    },
    classGroups: { z: [{ z: ['sticky', 'bar', 'assistant', 'dialog', 'menu', 'toast', 'tooltip'] }] },
  },
})

export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}
