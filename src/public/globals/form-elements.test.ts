// @vitest-environment jsdom
import { expect, it } from "vitest";
import { CConfig } from "../../core/config.ts";
import { RequestFormPanel } from "../../workflow/forms/form-panel.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { withFormElements } from "./form-elements.ts";

it("elements that a third-party form builder adds belong to its form, also if the page shows another one", () => {
  document.body.innerHTML = '<div id="idEditWFERequestInfoOwnerPnl">another form</div>';
  const [panel, owner] = [{} as CWorkFlowPanel & { price?: number }, new RequestFormPanel()];
  const buildForm = withFormElements(function (this: object) {
    document.getElementById("idEditWFERequestInfoOwnerPnl")!.append("Plate");
    Object.assign(this, { price: 5 });
  });
  buildForm.call(
    Object.create(panel),
    new CConfig(),
    { nGenerateStatus: 0, bEditable: true, cfgCust: new CConfig() },
    owner,
  );
  expect([owner.ownElements.map((one) => one.textContent), document.body.textContent, panel.price]).toEqual([
    ["Plate"],
    "another form",
    5,
  ]);
  owner.clearForms();
  expect(owner.ownElements).toEqual([]);
});
