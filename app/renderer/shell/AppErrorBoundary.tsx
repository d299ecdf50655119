// Replaces the whole window when rendering fails. React has then written the error to the console.

import { Component, type ReactNode } from 'react'
import { i18n } from '../i18n/index.ts'
import { ErrorState } from '../ui/index.ts'

export class AppErrorBoundary extends Component<{ children: ReactNode }, { hasError: boolean }> {
  override state = { hasError: false }

  static getDerivedStateFromError() {
    return { hasError: true }
  }

  override render() {
    if (!this.state.hasError) return this.props.children
    return (
      <ErrorState
        className="h-full"
        title={i18n.t('app:errorBoundary.title')}
        description={i18n.t('app:errorBoundary.description')}
        retryLabel={i18n.t('app:errorBoundary.reload')}
        onRetry={() => location.reload()}
      />
    )
  }
}
