/**
 * Third-party form builders find the parts of the page for forms by their ids. The view may not show these parts yet, or
 * still those of another request. So each call of a builder gets a part of its own, which the view shows with the form.
 */
import type { thirdPartyHooks } from "./desktop-hooks.ts";

type FormBuilder = NonNullable<Parameters<typeof thirdPartyHooks.addFormBuilder>[1]>;

export const withFormElements = (buildForm: FormBuilder): FormBuilder =>
  function (form, args, owner) {
    const part = document.createElement("div");
    part.id = args.nGenerateStatus === 0 ? "idEditWFERequestInfoOwnerPnl" : "idEditWFEApproveInfoOwnerPnl";
    // the first element with an id is the one that is found
    document.body.prepend(part);
    try {
      buildForm.call(this, form, args, owner);
    } finally {
      part.remove();
      part.removeAttribute("id");
      owner.ownElements.push(part);
      // `this` is a copy of the panel for one request, and third-party code also looks for its members on the panel
      Object.assign(Object.getPrototypeOf(this), this);
    }
  };
