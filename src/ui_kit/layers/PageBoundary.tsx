import { Component, type ReactNode } from 'react';
import { Page } from '../layout/Page';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';

interface PageBoundaryProps {
  children: ReactNode;
  /** False if there is no previous page to go back to. */
  onBack?: false;
}

/** Replaces a page that fails to render with an error and a retry button. The other pages aren't affected. */
export class PageBoundary extends Component<PageBoundaryProps> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <Page onBack={this.props.onBack}>
        <FailedPlaceholder waitsForTap onRetry={() => this.setState({ failed: false })} />
      </Page>
    );
  }
}
