/*
 * Catches faults thrown while the window is drawn and shows a report in place of the children.
 * React first calls getDerivedStateFromError, which switches to the report, and then
 * componentDidCatch, which adds the component stack and logs the fault. From the report a person
 * can mount the children again, copy the text or reload the page. Faults in event handlers and in
 * asynchronous code do not pass through here, as React does not hand them to boundaries.
 */
import { Component, type ErrorInfo, Fragment, type ReactNode } from "react";
import { Button } from "../controls/button.tsx";

interface BoundaryState {
  error: Error | null;
  /**
   * Null at first even after a fault: it arrives with componentDidCatch, so the report is drawn
   * once without it and then again with it.
   */
  componentStack: string | null;
  /**
   * Counts the retries, and serves as the key under which the children are mounted.
   */
  attempt: number;
}

/** A fault in drawing the window never leaves it blank. React offers this only to classes. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }, BoundaryState> {
  override state: BoundaryState = { error: null, componentStack: null, attempt: 0 };

  /**
   * Code can throw any value, and the report needs a name and a message. A thrown "boom" becomes
   * an Error with that message, and a thrown empty string one that says "unknown". The attempt
   * count is not returned, so it stays as it was.
   */
  static getDerivedStateFromError(failure: unknown): Partial<BoundaryState> {
    return { error: failure instanceof Error ? failure : new Error(String(failure) || "unknown") };
  }

  override componentDidCatch(failure: Error, { componentStack }: ErrorInfo): void {
    this.setState({ componentStack: componentStack ?? null });
    console.error("[renderer] unhandled render error", describeError(failure, componentStack));
  }

  override render(): ReactNode {
    const { error, componentStack, attempt } = this.state;
    // Each retry raises the key, say from 0 to 1, so React mounts the children afresh instead of
    // going on with their earlier state. If they fail again, the report returns.
    if (!error) return <Fragment key={attempt}>{this.props.children}</Fragment>;
    const report = describeError(error, componentStack);
    return (
      <main className="window-fault" role="alert">
        <h1>ZOVA hit an unexpected error in its interface</h1>
        <p>
          Your work is safe: the local brain, the runner, and every running agent are separate processes and keep going.
          This is a defect in the window only — please report it with the detail below.
        </p>
        <pre>{report}</pre>
        <div>
          <Button
            variant="default"
            onClick={() => this.setState({ error: null, componentStack: null, attempt: attempt + 1 })}
          >
            Try again
          </Button>
          <Button onClick={() => void navigator.clipboard.writeText(report).catch(() => {})}>Copy details</Button>
          <Button onClick={() => location.reload()}>Reload ZOVA</Button>
        </div>
      </main>
    );
  }
}

/**
 * Used for the log and for the report, so both read alike. A missing error stack or component
 * stack is filtered out and leaves no empty line.
 */
function describeError(error: Error, componentStack?: string | null): string {
  const parts = [`${error.name}: ${error.message}`, error.stack, componentStack && `Component stack:${componentStack}`];
  return parts.filter(Boolean).join("\n");
}
