// Registers a request type with a form of its own, after the main list has loaded.
(() => {
  // The number ties the registration to the form: it is passed as nWft at the end, together with
  // buildForm.
  const type = 77777;
  const extra = "Additional Fields";

  class ParkingModel extends QXMS.MODEL.CBaseWft {
    /**
     * Sets only the properties whose subkey is in the tree, so importing the trees of several
     * steps in turn keeps what an earlier one has set.
     */
    Import(form) {
      if (form.IsSubkeyExist("Parking")) this.plate = form.ReadString("Parking", "Plate");
      if (form.IsSubkeyExist(extra)) this.cfgAdditionalFieldsCust = form.ObtainSubkey(extra);
    }
  }

  function buildForm(form, args, panel) {
    const controller = app.IMPL.BASE.GetWorkflowCtl();
    const [edited, additionalFields] = [{}, []];
    const model = panel.GetWftModelEntity() ?? new ParkingModel();
    panel.SetWftModelEntity(model);
    panel.gFieldNames = [];
    const plate = document.createElement("input");
    // Reads edited and additionalFields when it is called, and the loop below fills both. With a
    // read-only form edited stays empty, so no plate is written.
    panel.SetGetFormValueCb(() => {
      const tree = new TOLM.CConfig();
      controller.WftExportAdditionalFieldsValues(tree, edited, additionalFields, model, panel);
      if (edited.Parking) tree.WriteString("Parking", "Plate", plate.value);
      return tree;
    });
    // The form is one tree, or a list of steps that hold their tree at index 6. Either way the
    // loop gets a list of trees.
    for (const tree of Array.isArray(form) ? form.map((step) => step[6]) : [form]) {
      model.Import(tree);
      if (tree.IsSubkeyExist("Parking")) {
        if (args.bEditable) edited.Parking = true;
        Object.assign(plate, { name: "Parking_Plate", value: model.plate, readOnly: !args.bEditable });
        document.getElementById("idEditWFERequestInfoOwnerPnl").append(plate);
      }
      const section = tree.ObtainSubkeyIfExist(extra);
      if (!section.HasValue()) continue;
      if (args.bEditable) edited[extra] = true;
      controller.WftRenderAdditional(extra, section, null, {
        iGenerateArgs: args,
        gFieldNames: panel.gFieldNames,
        pnlOutBaseParent: panel,
        giAdditionalFieldsNames: additionalFields,
        iWftModelEntity: model,
      });
    }
  }

  g_rootApiNexus.PostCall("Base", {
    type: QXMS.BASE_WFS_MSGDISP.WFSADDWFTFORMDEF,
    options: { bInnerExt: true, nWft: type },
    callback: buildForm,
  });
})();
