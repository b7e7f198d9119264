import type { ScheduleRule } from "@zova/contracts/schedules/schedule";

const MINUTE_MS = 60_000;

/** The first time after `from` at which the rule holds, by the clock of this machine. */
export function nextDue(rule: ScheduleRule, from: string): string {
  if (rule.kind === "every") return new Date(Date.parse(from) + rule.minutes * MINUTE_MS).toISOString();
  const [hours = 0, minutes = 0] = rule.at.split(":").map(Number);
  const due = new Date(from);
  due.setHours(hours, minutes, 0, 0);
  while (due.toISOString() <= from || rule.weekdays?.includes(due.getDay()) === false) {
    due.setDate(due.getDate() + 1);
    // A change of the clocks may have moved it.
    due.setHours(hours, minutes, 0, 0);
  }
  return due.toISOString();
}
