/**
 * Fills a chat that has no messages with a heading and a few example buttons. A click hands the
 * example's prompt to `onPick`, and what becomes of it is up to the caller.
 */
const LOOP_PROMPT =
  "Run an objective loop on this task: dispatch a crew worker with loop enabled and keep going until the harness checks pass or the loop escalates. Report iteration progress and any evaluator missing items after each check.";

/**
 * An entry without a prompt hands over its label: the first gives its own words, the last gives
 * LOOP_PROMPT. Labels also serve as React keys, so they must differ.
 */
const EXAMPLES: readonly { label: string; prompt?: string }[] = [
  { label: "Fix the failing tests and explain what broke" },
  { label: "Add this feature end-to-end, then remember the tricky parts" },
  { label: "Show me the impact of changing this before I edit it" },
  { label: "Refactor this module for clarity without changing behavior" },
  { label: "Run an objective loop until checks pass", prompt: LOOP_PROMPT },
];

/** Offers something to start with; nothing is sent yet. */
export function ChatEmptyState({ onPick }: { onPick: (prompt: string) => void }) {
  return (
    <div className="chat-empty">
      <h3>What should the crew build?</h3>
      <p>Describe the outcome. ZOVA coordinates the crew and asks when it needs you.</p>
      {/* biome-ignore lint/a11y/useSemanticElements: no form stands behind it. */}
      <div className="chat-empty__examples" role="group" aria-label="Example prompts">
        {EXAMPLES.map(({ label, prompt = label }) => (
          <button key={label} type="button" onClick={() => onPick(prompt)}>
            {label}
          </button>
        ))}
      </div>
    </div>
  );
}
