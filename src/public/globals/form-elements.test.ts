// @vitest-environment jsdom
import { expect, it } from "vitest";
import { CConfig } from "../../core/config.ts";
import { RequestFormPanel } from "../../workflow/forms/form-panel.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { thirdPartyHooks } from "./desktop-hooks.ts";
import { withFormElements } from "./form-elements.ts";
import { addMemberAliases } from "./member-aliases.ts";

it("elements that a third-party form builder adds belong to its form, also if the page shows another one", () => {
  // This element has the same id as the part that the builder gets. The builder must find its own
  // part, which is placed before this one in the document.
  document.body.innerHTML = '<div id="idEditWFERequestInfoOwnerPnl">another form</div>';
  const [panel, owner] = [{} as CWorkFlowPanel & { price?: number }, new RequestFormPanel()];
  const buildForm = withFormElements(function (this: object) {
    document.getElementById("idEditWFERequestInfoOwnerPnl")!.append("Plate");
    Object.assign(this, { price: 5 });
  });
  // The builder's this inherits from the panel, like the copy for one request. The price that it
  // sets there must arrive at the panel itself.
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

it("an override of the function that builds forms can add a button to each form", () => {
  addMemberAliases();
  const hooks = thirdPartyHooks as typeof thirdPartyHooks & {
    GetFormFieldByWfsType: typeof thirdPartyHooks.runFormBuilder;
  };
  const type = 77_001;
  hooks.addFormBuilder(type, (_form, _args, owner) => owner.setFormReader(() => new CConfig()));
  // Has to be read before the assignment below. Afterwards the property returns the override,
  // which would then call itself without end.
  const buildForm = hooks.GetFormFieldByWfsType;
  hooks.GetFormFieldByWfsType = function (this: unknown, ...args) {
    buildForm.apply(this, args);
    document.getElementById("idEditWFERequestInfoOwnerPnl")!.append("Price list");
  };
  const owner = new RequestFormPanel();
  const args = { nGenerateStatus: 0, bEditable: true, cfgCust: new CConfig() };
  // After the assignment, runFormBuilder leads to the override too. The panel needs a prototype of
  // its own, because withFormElements copies the members there; with a plain object they would
  // land on Object.prototype.
  hooks.runFormBuilder(Object.create({}), type, new CConfig(), args, owner);
  expect([owner.getFilledForm().isReadable, owner.ownElements.map((one) => one.textContent)]).toEqual([
    true,
    ["Price list"],
  ]);
});
