import { Component, type ReactNode } from 'react';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

/** A view that fails takes down neither the pages around it nor the way back. */
export class PageBoundary extends Component<{ children: ReactNode }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <Page>
        <FailedPlaceholder onRetry={() => this.setState({ failed: false })} />
      </Page>
    );
  }
}
