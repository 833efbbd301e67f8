import { Component, type ReactNode } from 'react'
import { LoadFailure } from './load-failure'

/** Catches the errors of a page, so that the window and its other pages keep working. */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {}

  static getDerivedStateFromError = (error: Error) => ({ error })

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return <LoadFailure error={error} onRetry={() => this.setState({ error: undefined })} />
  }
}
