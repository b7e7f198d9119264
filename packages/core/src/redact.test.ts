import { expect, test } from "vitest";
import { redact, redactedTail } from "./redact.ts";

const github = `ghp_${"a1".repeat(18)}`;

test.each([
  ["a prefix that is known", `cloning with ${github} failed`, "cloning with [redacted] failed"],
  ["a password in an address", "GET http://me:hunter2@localhost/x", "GET http://[redacted]@localhost/x"],
  ["an authorization header", '{"authorization":"Basic bWU6eA=="}', '{"authorization":"Basic [redacted]"}'],
  ["a bearer token", "sent Bearer 3f2a9c1d77e04b52", "sent Bearer [redacted]"],
  ["a named value", "ZOVA_API_TOKEN=q8w7e6r5t4 apiKey: 'k-9912-aa'", "ZOVA_API_TOKEN=[redacted] apiKey: '[redacted]'"],
  ["a private key", "-----BEGIN RSA PRIVATE KEY-----\nMIIE\n-----END RSA PRIVATE KEY----- end", "[redacted] end"],
  ["plain words and numbers", "tokens: 12345678, credential: unavailable", "tokens: 12345678, credential: unavailable"],
  [
    "ordinary lines",
    "bearer authentication at node.modules.something",
    "bearer authentication at node.modules.something",
  ],
])("%s", (_, text, redacted) => expect(redact(text)).toBe(redacted));

test("the tail holds no half secret", () => {
  expect(redactedTail(`${github} ok`, 20)).toBe("[redacted] ok");
  expect(redactedTail("abcdef", 3)).toBe("def");
});

test("a long line without spaces is quick", () => {
  const started = performance.now();
  for (const part of ["tokena.", "a:", "eyJ-", "a://a:", "token= "]) redact(part.repeat(20_000));
  expect(performance.now() - started).toBeLessThan(500);
});
