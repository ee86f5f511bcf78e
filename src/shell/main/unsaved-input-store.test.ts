// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { pageUi } from "../../app/page-ui.ts";
import { readUnsavedInput } from "../../app/unsaved-input.ts";
import type { MainApp } from "./main-app.ts";
import { UnsavedInputStore } from "./unsaved-input-store.ts";

it.each(["a stored draft", "a new request"])(
  "unsaved input of %s is restored on each new page until the user saves it",
  async (kind) => {
    const employee = 1;
    const server = startInProcessServer([createWorkflowRoutes]);
    vi.spyOn(pageUi, "showBox").mockReturnValue();
    // Reads the server's store anew at each call, so the checks below see what was really saved
    // there, not the client's copy.
    const own = () =>
      requestStoreOf(server.company).listRequests(server.company.people.get(employee)!, { nExportFor: 0 });
    // Needs test data in which this employee has a request in the state `preparing`.
    const draft = () => own().find(({ state }) => state === RequestState.preparing)!;
    // Plays one page load: reads the saved input, creates the store and a panel, and restores the
    // views. State passes from one call to the next only through what `save` has stored and the
    // server.
    const begin = async (isSlow = false) => {
      // Contains only what the store needs here: it sets `listUnsavedInput` on `mainPanel`.
      const app = { mainPanel: {}, messagePanel: null } as unknown as MainApp;
      const saved = await readUnsavedInput(employee);
      await openRequestsPanel(server, employee);
      const store = new UnsavedInputStore(app, saved);
      // the store is created before the panels
      const panel = await openRequestsPanel(server, employee);
      app.pnlWorkFlow = panel;
      // This callback is attached first, so the user's request begins to open before
      // `restoreViews` goes on to the saved ones.
      const ready = Promise.resolve();
      // the user opens another request before everything has loaded
      if (isSlow) void ready.then(() => panel.openOrCreateRequest());
      await store.restoreViews(isSlow ? ready.then(() => {}) : ready);
      return { panel, store, app };
    };

    const first = await begin();
    if (kind === "a new request") {
      await first.panel.openOrCreateRequest();
      first.panel.cmbScheme.SetValue({ value: 2 });
      await first.panel.OnSchemeChange();
    } else {
      await first.panel.openOrCreateRequest(draft().id);
    }
    // Typing starts only when the form has loaded.
    await vi.waitFor(() => expect(first.panel.pnlRequestInfoForm.editedForm?.state).toBe("ready"));
    first.panel.shownRequest.state.remarks = "typed";
    // Exactly one entry: messages and comments with a count of 0 add no line.
    expect(first.app.mainPanel.listUnsavedInput()).toEqual([first.panel.shownRequest.schemeName]);
    first.store.save();

    const second = await begin(true);
    // The request opened in between has no input and isn't counted. That the remaining one is the
    // typed one shows on the third page.
    expect(second.panel.collectUnsavedInput().length).toBe(1);
    second.store.save();

    const { panel, store } = await begin();
    expect(panel.shownRequest.state.remarks).toBe("typed");
    await vi.waitFor(() => expect(panel.pnlRequestInfoForm.editedForm?.state).toBe("ready"));
    await panel.saveAndCloseRequest();
    expect(own()[0]!.remarks).toBe("typed");
    store.save();
    // After the request is saved on the server, the last `save` leaves nothing to restore, so the
    // new page starts with the lists.
    expect((await begin()).panel.currentPage).toBe("main");
  },
);
