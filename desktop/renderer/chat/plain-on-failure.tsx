import { Component, type ReactNode } from "react";

interface PlainOnFailureProps {
  plain: ReactNode;
  children: ReactNode;
}

/** What can't be drawn takes only itself out of the window. React offers this only to classes. */
export class PlainOnFailure extends Component<PlainOnFailureProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render(): ReactNode {
    return this.state.failed ? this.props.plain : this.props.children;
  }
}
