// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import workflowArea from "../../../server/areas/workflow-area.ts";
import { answerInProcess } from "../../../server/in-process.ts";
import { openPanel } from "../../../server/open-panel.ts";
import { requestsOf, State } from "../../../server/requests.ts";
import { screens } from "../../app/screens.ts";
import { BegunInput } from "./begun-input.ts";
import type { MainApp } from "./main-app.ts";

// Three starts of the page share one server. Input typed in the first is "old", the user saves
// "new" in the second, and the third must leave that alone.
it.each(["a stored draft", "a new request"])(
  "what waits of %s doesn't replace what its user has saved since",
  async (kind) => {
    const employee = 1;
    const save = "PUT /KVB/GEN/WFE/SaveDraft";
    const server = answerInProcess([workflowArea]);
    vi.spyOn(screens, "showBox").mockReturnValue();
    // Reads the server's own data, so the expectations see what was really stored and not what a
    // panel shows.
    const own = () => requestsOf(server.company).list(server.company.people.get(employee)!, { nExportFor: 0 });
    const draft = () => own().find(({ state }) => state === State.preparing)!;
    // Makes a new panel and a new BegunInput each time, as a page load would, while the server's
    // data lives on.
    const begin = async () => {
      const panel = await openPanel(server, employee);
      const app = { pnlWorkFlow: panel, iMsgPnl: null, IsMsgPlnActive: () => false } as unknown as MainApp;
      const begun = new BegunInput(app);
      await begun.bringBack(Promise.resolve());
      return { panel, begun };
    };

    const first = await begin();
    if (kind === "a new request") {
      await first.panel.OnEditWfe();
      first.panel.cmbScheme.SetValue({ value: 2 });
      await first.panel.OnSchemeChange();
    } else {
      await first.panel.OnEditWfe(draft().id);
    }
    // The form gets ready some time after the panel opens, and the remarks are changed only then.
    await vi.waitFor(() => expect(first.panel.pnlRequestInfoForm.edited?.state).toBe("ready"));
    first.panel.shown.state.remarks = "old";
    first.begun.keep();

    // Refuses saved drafts only during the second start. It is cleared before SaveRequest, which
    // has to succeed.
    server.refused.add(save);
    const { panel, begun } = await begin();
    server.refused.clear();
    await panel.OnEditWfe(draft().id);
    await vi.waitFor(() => expect(panel.pnlRequestInfoForm.edited?.state).toBe("ready"));
    panel.shown.state.remarks = "new";
    await panel.SaveRequest();
    // Proves that "new" has arrived, so a failure of the last expectation must come from what
    // follows.
    expect(draft().remarks).toBe("new");
    begun.keep();

    await begin();
    expect(draft().remarks).toBe("new");
  },
);
