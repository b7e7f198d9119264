/*
 * Gives a panel its heading, description and content, and groups parts of that content into titled
 * cards.
 */
import { type ReactNode, useId } from "react";
import "./page.css";

export interface PageProps {
  title: string;
  description: ReactNode;
  children: ReactNode;
}

/** A panel's content: one readable column that scrolls. */
export function Page({ title, description, children }: PageProps) {
  return (
    <div className="page">
      <header>
        <h1>{title}</h1>
        <p>{description}</p>
      </header>
      {children}
    </div>
  );
}

export function PageSection({ id, title, children }: { id?: string; title: ReactNode; children: ReactNode }) {
  // Ties the section's accessible name to its heading; generated, so sections with the same title
  // don't share an id.
  const titleId = useId();
  return (
    <section id={id} aria-labelledby={titleId} className="page-section">
      <h2 id={titleId}>{title}</h2>
      <div className="page-card">{children}</div>
    </section>
  );
}
