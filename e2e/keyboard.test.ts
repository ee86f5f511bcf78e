/** Uses the client with a keyboard and the browser's accessibility tree only, as users of screen readers do. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

interface Control {
  role: string;
  name: string;
}

async function createReader(page: Page) {
  const browser = await page.context().newCDPSession(page);
  await browser.send("Accessibility.enable");

  /** Returns what a screen reader reads out for the focused control. */
  async function readFocused(): Promise<Control> {
    const { result } = await browser.send("Runtime.evaluate", { expression: "document.activeElement" });
    const { nodes } = await browser.send("Accessibility.getPartialAXTree", {
      objectId: result.objectId!,
      fetchRelatives: false,
    });
    const [node] = nodes;
    return { role: String(node?.role?.value), name: String(node?.name?.value ?? "") };
  }

  /** Presses Tab until the control with this role and name has the focus. */
  async function find(role: string, name: string): Promise<void> {
    const passed: string[] = [];
    for (let steps = 0; steps < 150; steps += 1) {
      const now = await readFocused();
      if (now.role === role && now.name.includes(name)) return;
      passed.push(`${now.role} ${now.name}`);
      await page.keyboard.press("Tab");
    }
    throw new Error(`No ${role} "${name}" among:\n${[...new Set(passed)].join("\n")}`);
  }

  return {
    find,
    async press(role: string, name: string, key = "Enter"): Promise<void> {
      await find(role, name);
      await page.keyboard.press(key);
    },
    /** Picks a choice for a field. Then checks that a screen reader reads the choice out together with the field. */
    async choose(field: string, choice: string): Promise<void> {
      await this.press("button", field);
      await this.press("button", choice);
      await expect.poll(readFocused).toEqual({ role: "button", name: `${field} ${choice}` });
    },
    readFocused,
  };
}

it("a leave request can be submitted and approved with keyboard and screen reader", async () => {
  const employee = await createReader(await phones.open("employee"));
  await employee.press("button", "Request and Approval", "Space");
  await employee.press("button", "New Request");
  await employee.choose("Scheme", "请假");
  await employee.choose("Vacation Type", "事假");
  // The picker of the end day opens at the begin day. A leave of a whole year always includes working days.
  for (const [day, years] of Object.entries({ "Begin Day": 1, "End Day": 2 })) {
    await employee.press("button", day);
    await expect.poll(employee.readFocused).toEqual({ role: "dialog", name: day });
    await employee.press("spinbutton", "Year", "ArrowDown");
    await employee.press("button", "OK");
    const chosen = new RegExp(`^${day} ${new Date().getFullYear() + years}-`);
    await expect.poll(employee.readFocused).toEqual({ role: "button", name: expect.stringMatching(chosen) });
  }
  await employee.press("button", "Submit");
  await employee.find("button", "请假");
  const [request] = requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, {
    nExportFor: 0,
  });
  expect([request!.scheme.name, request!.state, (await employee.readFocused()).name]).toEqual([
    "请假",
    RequestState.submitted,
    expect.stringContaining("State: Submitted"),
  ]);

  const manager = await createReader(await phones.open("manager"));
  await manager.press("button", "Request and Approval");
  await manager.press("tab", "My Approvals");
  await manager.press("button", "请假");
  await manager.choose("Approve the Vacation Type", "Yes");
  await manager.press("button", "Approve...");
  await manager.press("radio", "Approve", "Space");
  await manager.press("button", "OK");
  await expect.poll(() => request!.decisions.length).toBe(1);
  expect(phones.complaints()).toEqual([]);
});
