import { Component, type ReactNode } from 'react';
import { Page } from '../layout/Page';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';

interface PageBoundaryProps {
  children: ReactNode;
  /** Where no page lies below there is no way back. */
  onBack?: false;
}

/** A view that fails takes down neither the pages around it nor the way back. */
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
