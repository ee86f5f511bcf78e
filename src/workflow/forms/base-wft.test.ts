/*
 * Checks how a subclass of `CBaseWft` that declares no form fields can keep a record in a plain
 * member. `Import` fills the record and names it as the section with the precursor; from then on
 * the inherited methods read the id and the other properties out of that member. The stubbed
 * models offer only a new request and the scheme's columns.
 */
import { expect, it } from "vitest";
import { type Models, setModels } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { CBaseWft } from "./base-wft.ts";

/** A form model as third-party modules write it. */
class CWftParking extends CBaseWft {
  iParking: object | undefined;

  Import(form: CConfig): void {
    if (!form.IsSubkeyExist("Parking")) return;
    this.iParking = { stPrecursor: form.ReadQWord("Parking", "Precursor"), nPlace: 0 };
    this.setPrecursorSectionName("iParking");
  }
}

it("third-party form models have their records as ordinary members", () => {
  const columns = new CConfig();
  columns.WriteQWord("Parking", "Precursor", "123456789012");
  columns.WriteString("Parking", "Car Type", "");
  setModels({
    GetWorkFlowMgr: () => ({ GetCurWf: () => new CWorkFlow() }),
    GetWFSMgr: () => ({ getCurrentScheme: () => ({ getFormColumns: () => columns }) }),
  } as unknown as Models);
  const model = new CWftParking();
  expect([model.GetPrecursor(), model._ReadProperty("iParking", "nPlace")]).toEqual(["", undefined]);
  model.Import(columns);
  expect([model.GetPrecursorTxt(), model.IsExistPrecursor()]).toEqual(["1234-5678-9012", true]);
  // The stored 0 wins over the fallback 8, because the lookup tests whether the property exists,
  // not whether it is truthy. `stCar` was never set, so its fallback is returned.
  expect([model._ReadProperty("iParking", "nPlace", 8), model._ReadProperty("iParking", "stCar", "x")]).toEqual([
    0,
    "x",
  ]);
  expect([model.IsNeedCol("Parking", "Car_Type"), model.IsNeedCol("Parking", "Colour")]).toEqual([true, false]);
});
