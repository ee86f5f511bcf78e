/*
 * Runs real scripts to check that timeouts count only against the script that caused them.
 */
import { expect, it, vi } from "vitest";
import { withCircuitBreaker } from "./circuit-breaker.ts";
import { loadScriptRunner } from "./scripts.ts";

it("an endless script is disabled after two timeouts, and other scripts still run", async () => {
  const scripts = withCircuitBreaker(await loadScriptRunner());
  const endless = "Array(Number('4294967295')).join('-').length";
  for (let count = 0; count < 2; count += 1) expect(() => scripts.evaluate(endless, {})).toThrow("interrupted");
  // Three throws exceed the limit of two, so these interruptions aren't counted against "1 + 1":
  // otherwise the third call would return undefined.
  for (let count = 0; count < 3; count += 1) expect(() => scripts.evaluate("1 + 1", {})).toThrow("interrupted");
  await vi.waitFor(() => expect(scripts.evaluate("1 + 1", {})).toBe(2));
  expect(scripts.evaluate(endless, {})).toBeUndefined();
  expect(scripts.evaluate("1 + 1", {})).toBe(2);
});
