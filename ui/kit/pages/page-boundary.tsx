import { Component, type ReactNode } from 'react'
import { LoadFailure } from './load-failure'

/** A page that fails takes neither the window nor the other pages with it. */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {}

  static getDerivedStateFromError = (error: Error) => ({ error })

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return <LoadFailure error={error} onRetry={() => this.setState({ error: undefined })} />
  }
}
