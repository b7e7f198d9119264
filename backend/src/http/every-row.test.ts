/*
 * Runs the same checks against each row of the operations table, over real HTTP to a test brain.
 * Two chats are seeded, each with a running job: one is the agent's own, the other is foreign and
 * must never show in what the agent gets. send builds a request from a row and a set of ids, so a
 * new operation is tested without a line being added here.
 */
import { LEASE_HEADER } from "@zova/client/lease";
import { operations } from "@zova/client/operations";
import type { Operation } from "@zova/client/operations/operation";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { handlers } from "../handlers.ts";
import { appendChunks } from "../streams/streams.ts";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

// Checks that hold for every operation, present and future, by the table itself.

let brain: TestBrain;
/**
 * The token of the first seeded job. It isn't brain.agentToken, which is the installation's and is
 * sent together with the lease.
 */
let agentToken: string;
/** What a runner shows besides the installation's token. */
const lease = "e".repeat(64);
/** Ids by input member: what the agent may see, and what belongs to another chat. */
let own: Record<string, string>;
let foreign: Record<string, string>;

async function seedChat(): Promise<{ ids: Record<string, string>; token: string }> {
  const chat = await brain.operator.createChat({ workspacePath: brain.workspace });
  const { jobId, token } = seedJob(brain.store, { chatId: chat.id, mode: "orchestrator" });
  // The output names its job, so a foreign chat's stream that reached the agent would show up in
  // the search for foreign ids.
  appendChunks(brain.store, chat.id, [{ kind: "output", content: `by ${jobId}`, laneId: "codex" }], jobId);
  return { ids: { chatId: chat.id, taskId: chat.id, jobId, runId: jobId }, token };
}

beforeAll(async () => {
  brain = await startTestBrain();
  // The seeds run one after the other, because each await ends before the next element of the
  // array is evaluated.
  const [mine, other] = [await seedChat(), await seedChat()];
  agentToken = mine.token;
  own = mine.ids;
  foreign = other.ids;
  await brain.operator.authorizeRunnerLease({ host: "every-row", lease });
});
afterAll(() => brain.stop());

const rows = Object.entries<Operation>(operations);

/**
 * Fills the path from ids and puts the other ids that the row takes into the query or the body.
 * extra goes in unfiltered, which lets a test send a member that the row doesn't have.
 */
function send(row: Operation, ids: Record<string, string>, token?: string, extra: Record<string, string> = {}) {
  // A path member without an id becomes "unknown", so the route still matches and the operation
  // itself has to answer.
  const path = row.path.replace(/:(\w+)/g, (_, name) => ids[name] ?? "unknown");
  const input = { ...Object.fromEntries(Object.entries(ids).filter(([name]) => inRest(row, name))), ...extra };
  const hasBody = row.method !== "GET" && row.method !== "DELETE";
  const query = hasBody ? "" : `?${new URLSearchParams(input)}`;
  return fetch(brain.baseUrl + path + query, {
    method: row.method,
    headers: {
      ...(token && { authorization: `Bearer ${token}` }),
      ...(token === brain.agentToken && { [LEASE_HEADER]: lease }),
      ...(hasBody && { "content-type": "application/json" }),
    },
    ...(hasBody && { body: JSON.stringify(input) }),
  });
}

function inRest(row: Operation, name: string): boolean {
  return name in row.input.shape && !row.path.includes(`:${name}`);
}

it("has a function for every operation", () => {
  expect(Object.keys(handlers).sort()).toEqual(Object.keys(operations).sort());
});

it("has one operation for each route", () => {
  // Parameter names don't tell routes apart: "/x/:chatId" and "/x/:jobId" both become "/x/:id" and
  // would count as a double.
  const routes = rows.map(([, row]) => `${row.method} ${row.path.replace(/:\w+/g, ":id")}`);
  expect(routes).toEqual([...new Set(routes)]);
});

describe.each(rows)("%s", (_name, row) => {
  it("answers only to whom it is for", async () => {
    if (row.access === "open") return;
    expect((await send(row, own)).status).toBe(401);
    // This token has a valid form but belongs to nobody, so it gets past the header's pattern and
    // fails at the lookup.
    expect((await send(row, own, "f".repeat(64))).status).toBe(401);
    if (row.access === "operator") expect((await send(row, own, agentToken)).status).toBe(403);
    if (row.access === "agent") expect((await send(row, own, brain.token)).status).toBe(403);
  });

  it("reads what there is", async () => {
    if (row.method !== "GET") return;
    const response = await send(row, own, row.access === "agent" ? agentToken : brain.token);
    // The seed makes no record for many kinds of id, so a 404 is fine here; only a fault of the
    // service fails. The body is given as the message to show the cause.
    expect(response.status, await response.text()).toBeLessThan(500);
  });

  it("refuses what it doesn't know", async () => {
    // A row that needs a lease would turn a job's token away before its input is read, so the 400
    // could not be seen.
    const agents = row.needs === "lease" ? brain.agentToken : agentToken;
    const token = row.access === "agent" ? agents : brain.token;
    const response = await send(row, own, token, { "no such member": "x" });
    expect([response.status, await response.json()]).toMatchObject([400, { code: "request.invalid" }]);
  });

  it("keeps an agent within its chat", async () => {
    if (row.access === "operator" || row.access === "open") return;
    const coordinates = Object.keys(foreign).filter((name) => name in row.input.shape);
    // Each foreign id is sent alone, so that a refusal can't be owed to another one. 400 is
    // accepted because other required members are then missing.
    for (const name of coordinates) {
      const response = await send(row, { [name]: foreign[name] as string }, agentToken);
      expect([400, 403, 404], name).toContain(response.status);
    }
    // Now no foreign id is named: what a row lists of its own accord must also stay within the
    // agent's chat.
    const text = await (await send(row, coordinates.length > 0 ? {} : own, agentToken)).text();
    for (const id of Object.values(foreign)) expect(text).not.toContain(id);
  });
});
