/*
 * Decides what may reach a vendor's command line, both as extra arguments and as a model id. Model
 * validation reuses the argument filter to catch guarded flags, then asks the registry for the
 * vendor's policy and applies the free-model, role, shape and known-id checks in that order. The
 * first refusal ends the check, and an id that passes unverified is accepted with a warning.
 */
import type { CrewRole } from "@zova/contracts/roles/crew-role";
import { isDefaultModel } from "@zova/contracts/vendors/lane-profile";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorModelPolicy } from "@zova/contracts/vendors/vendor-entry";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { modelRefusalForRole, vendorLabel } from "@zova/contracts/vendors/vendor-sets";

/** Would drop ZOVA's own tools from a session. */
const STRICT_MCP_FLAG = "--strict-mcp-config";
/** Would lift an interactive session's approvals and sandbox. */
const BYPASS_FLAGS = ["--dangerously-bypass-approvals-and-sandbox", "--dangerously-skip-permissions", "--yolo"];

interface GuardedArgsOptions {
  interactive?: boolean;
  /** The profile's compiler placed the strict flag in front itself. */
  allowLeadingCompilerOwnedStrictMcpConfig?: boolean;
}

/** Takes the flags out of a vendor's arguments that would cut a governed run loose. */
export function sanitizeGuardedArgs(
  args: readonly string[],
  { interactive = false, allowLeadingCompilerOwnedStrictMcpConfig: ownFirst = false }: GuardedArgsOptions = {},
): { args: string[]; removed: string[] } {
  const guarded = interactive ? [STRICT_MCP_FLAG, ...BYPASS_FLAGS] : [STRICT_MCP_FLAG];
  // A flag matches whole or with a value attached: `--yolo=1` is guarded, `--yolower` is not. The
  // exception holds only for the exact strict flag at index 0, so a later copy is still removed.
  // Both filters below pass the original index, which keeps `args` and `removed` complementary.
  const isGuarded = (arg: string, index: number) =>
    !(ownFirst && index === 0 && arg === STRICT_MCP_FLAG) &&
    guarded.some((flag) => arg === flag || arg.startsWith(`${flag}=`));
  return { args: args.filter((arg, index) => !isGuarded(arg, index)), removed: args.filter(isGuarded) };
}

/**
 * Needs at least two segments, none of them empty, `.` or `..`, so `a/b/c` passes and `a//b` or
 * `a/../b` fails. Control characters, spaces and a leading `~` or `$` are refused too.
 */
export function modelIdMatchesShape(_shape: "provider-qualified", id: string): boolean {
  const segments = id.split("/");
  return (
    !/[\p{C}\p{Z}]/u.test(id) &&
    segments.length > 1 &&
    segments.every((segment) => !["", ".", ".."].includes(segment)) &&
    !/^[~$]/.test(id)
  );
}

export const modelShapeDescription = (_shape: "provider-qualified") => "'provider/model'";

/** A free OpenCode model that ZOVA hasn't tried: it may ignore the guards of a governed run. */
export function isUngovernableOpencodeModel(model: string): boolean {
  // Just one segment may stand between `opencode/` and `-free`: `opencode/new-free` matches,
  // `opencode/a/b-free` doesn't. A match that the registry lists as known is fine.
  const id = model.trim();
  return /^opencode\/[^/]+-free$/.test(id) && !VENDOR_REGISTRY.opencode.models?.known.includes(id);
}

interface ModelValidationOptions {
  role?: CrewRole;
  /** Ids that the vendor itself reported. */
  discoveredIds?: ReadonlySet<string>;
}

type ModelValidation = { ok: true; warning?: string } | { ok: false; reason: string };

/** Whether a model may be handed to a vendor's command line. */
export function validateModelForVendor(
  vendor: string,
  text: string,
  { role, discoveredIds }: ModelValidationOptions = {},
): ModelValidation {
  const model = text.trim();
  if (!model) return refuse("model must not be empty");
  if (isDefaultModel(model)) return { ok: true };
  // `interactive` is set whatever the session is, so that the bypass flags are refused as well as
  // the strict one.
  if (sanitizeGuardedArgs([model], { interactive: true }).removed.length > 0) {
    return refuse("model is a guarded value and cannot be passed to the vendor");
  }
  if (model.startsWith("-")) return refuse("model must not look like a flag");

  // A vendor without a model policy, or one that isn't in the registry, takes any id that got past
  // the flag checks above.
  const policy = isVendorId(vendor) ? VENDOR_REGISTRY[vendor].models : null;
  if (!policy) return { ok: true };
  if (vendor === "opencode" && isUngovernableOpencodeModel(model)) {
    return refuse("This free model is not qualified for governed runs (see the OpenCode catalogue).");
  }
  // Comes before the lookup of known ids, so a known model can still be refused for a role.
  const roleRefusal = role && modelRefusalForRole(vendor, model, role);
  if (roleRefusal) return refuse(roleRefusal);
  return validateAgainstPolicy(policy, vendorLabel(vendor), model, discoveredIds);
}

function validateAgainstPolicy(
  { known, idShape, allowCustom }: Readonly<VendorModelPolicy>,
  label: string,
  model: string,
  discoveredIds?: ReadonlySet<string>,
): ModelValidation {
  const shape = idShape && modelShapeDescription(idShape);
  // The shape is checked first, so an id that the vendor reported is still refused when it is
  // malformed.
  if (idShape && !modelIdMatchesShape(idShape, model)) {
    return refuse(`'${model}' is not a valid ${label} model id: expected ${shape}`);
  }
  if (known.includes(model) || discoveredIds?.has(model)) return { ok: true };
  if (!allowCustom) return refuse(`'${model}' is not a known ${label} model (known: ${known.join(", ")})`);
  return {
    ok: true,
    warning: shape
      ? `ZOVA verifies only the ${shape} form for ${label}; '${model}' must be a model your configured providers actually offer`
      : `'${model}' is not a known ${label} model; passing it through unverified`,
  };
}

function refuse(reason: string): ModelValidation {
  return { ok: false, reason };
}
