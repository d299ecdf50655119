// What the dialogs of every system take and answer.

export interface FileFilter {
  name: string
  /** Without the dot. */
  extensions: string[]
}

export interface OpenOptions {
  directory?: boolean
  multiple?: boolean
  filters?: FileFilter[]
  title?: string
  defaultPath?: string
}

export interface SaveOptions {
  filters?: FileFilter[]
  title?: string
  defaultPath?: string
}

export interface QuestionOptions {
  message: string
  title?: string
  okLabel: string
  cancelLabel: string
}

/** Each method rejects when the dialog could not be shown. Only the user's own cancel counts as one. */
export interface Dialogs {
  /** Returns the chosen paths; empty when the user cancels. */
  open(options: OpenOptions): Promise<string[]>
  save(options: SaveOptions): Promise<string | null>
  /** Returns true only for the OK button. */
  ask(options: QuestionOptions): Promise<boolean>
}
