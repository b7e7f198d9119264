/*
 * Edits the address of the brain and, if wanted, its token. Both fields hold drafts on top of the
 * stored settings; saving trims them and hands them to the parent. Success drops the drafts and
 * shows a short confirmation, while failure keeps what was typed and shows the reason.
 */
import { type FormEvent, useEffect, useId, useState } from "react";
import type { RendererSettings } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { Input, Label } from "../controls/fields.tsx";
import { reasonOf } from "../reason-of.ts";

export interface ConnectionFormProps {
  settings: Pick<RendererSettings, "apiBase" | "apiTokenSet">;
  /**
   * Has to reject when saving fails, as the form takes a resolved promise for success.
   */
  onSave: (settings: { apiBase: string; apiToken?: string }) => Promise<unknown>;
}

const SAVED_FOR_MS = 2000;

/** Where the brain answers. A stored token never comes back into the page, and an empty field keeps it. */
export function ConnectionForm({ settings, onSave }: ConnectionFormProps) {
  const id = useId();
  // Null means untouched, so the field follows the stored address. An empty string is a real edit:
  // the field stays empty instead of jumping back.
  const [apiBase, setApiBase] = useState<string | null>(null);
  const [apiToken, setApiToken] = useState("");
  // One value for both outcomes, so "Saved." and a refusal cannot stand side by side.
  const [result, setResult] = useState<{ saved: true } | { refused: string } | null>(null);
  const saved = result && "saved" in result;

  // Takes the confirmation away after two seconds; a refusal stays until the next result.
  useEffect(() => {
    if (!saved) return;
    const timer = setTimeout(() => setResult(null), SAVED_FOR_MS);
    // Stops the timer when the form goes away or a refusal replaces the confirmation, which the
    // timer would otherwise wipe out.
    return () => clearTimeout(timer);
  }, [saved]);

  const save = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and loading the page anew.
    event.preventDefault();
    try {
      const token = apiToken.trim();
      // Spreading an empty string adds no key, so a blank token field leaves `apiToken` out of the
      // call altogether instead of sending an empty one.
      await onSave({ apiBase: (apiBase ?? settings.apiBase).trim(), ...(token && { apiToken: token }) });
      // Back to null, so that the field shows the stored address again, whatever form it was
      // stored in.
      setApiBase(null);
      setApiToken("");
      setResult({ saved: true });
    } catch (error) {
      setResult({ refused: reasonOf(error, "The settings were not saved.") });
    }
  };

  return (
    <form id="settings-form" className="connection-form" onSubmit={save}>
      <div>
        <Label htmlFor={`${id}-base`}>API base</Label>
        <Input
          id={`${id}-base`}
          placeholder="http://localhost:4000"
          value={apiBase ?? settings.apiBase}
          onChange={(event) => setApiBase(event.target.value)}
        />
      </div>
      <div>
        <Label htmlFor={`${id}-token`}>
          API token <small>{settings.apiTokenSet ? "set" : "auto (embedded)"}</small>
        </Label>
        <Input
          id={`${id}-token`}
          type="password"
          autoComplete="off"
          placeholder={settings.apiTokenSet ? "enter a new token to replace" : "optional, for a remote control plane"}
          value={apiToken}
          onChange={(event) => setApiToken(event.target.value)}
        />
      </div>
      <div className="page-line">
        <Button type="submit">Save</Button>
        {saved && <span role="status">Saved.</span>}
        {result && "refused" in result && <span role="alert">{result.refused}</span>}
      </div>
    </form>
  );
}
