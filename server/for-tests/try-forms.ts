/** Opens the forms of a request type without a page, with a practice server in the same process. */
import { readMainPack, readPackFolder } from "../../scripts/language-packs.ts";
import { setMainPack } from "../../src/app/lpk.ts";
import { type Models, models, setModels } from "../../src/app/models.ts";
import { screens } from "../../src/app/screens.ts";
import type { CConfig } from "../../src/core/config.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import type { FormInput } from "../../src/workflow/forms/form-input.ts";
import type { LiveForm } from "../../src/workflow/forms/live-form.ts";
import type { CWorkFlow } from "../../src/workflow/model/workflow.ts";
import { addWorkflowManagers } from "../../src/workflow/model/workflow-models.ts";
import type { Area } from "../area.ts";
import workflowArea from "../areas/workflow-area.ts";
import type { Company } from "../company.ts";
import { requestStoreOf } from "../requests.ts";
import { answerInProcess, type InProcess } from "./in-process.ts";
import { tree } from "./ini.ts";
import { openForm } from "./open-form.ts";

export { lines, tree } from "./ini.ts";

export interface Practice {
  server: InProcess;
  /** Texts of the message boxes so far. */
  boxes: string[];
}

interface Given {
  /** Names of the modules whose texts are needed. */
  module: string | readonly string[];
  /** Routes of the modules. */
  areas: ((company: Company) => Area)[];
  models(): Partial<ModuleModels>;
  userId?: number;
}

const shellTexts = readMainPack("lpk", "en");

/** Creates a company and logs one of its people in. */
export async function startPractice(given: Partial<Given> = {}): Promise<Practice> {
  const { module = [], areas = [], models: modelsOf, userId = 1 } = given;
  const own = await Promise.all([module].flat().map((name) => readPackFolder(`modules/${name}/lpk/en`)));
  setMainPack(new CLangPack(Object.assign({}, await shellTexts, ...own)));
  const server = answerInProcess([workflowArea, ...areas]);
  server.userId = userId;
  setModels(Object.assign(addWorkflowManagers(new CModelMgr()), modelsOf?.()) as Models);
  await models().GetAppMgr().GetSelfInfo();
  await models().BatchRetriveList();
  const boxes: string[] = [];
  screens.showBox = ({ markup }) => boxes.push(markup);
  return { server, boxes };
}

interface Opening {
  /** True if nothing is saved in the form yet. */
  isBlank?: boolean;
  editable?: boolean;
  /** 0: the applicant's form, 1: the form of the first approval step. */
  level?: number;
  /** Replaces the options of the practice company's scheme. */
  options?: CConfig;
  /** Unsaved input of an earlier page. */
  input?: FormInput | null;
  /** The request as loaded from the server; by default it is a new one. */
  request?: CWorkFlow;
}

/** Returns functions that open the forms of one request. The forms share one model. */
export function tryForms<M extends object>({ server }: Practice, type: { id: number }, Model: new () => M) {
  const model = new Model();
  const trees: CConfig[] = [];
  const scheme = requestStoreOf(server.company).schemes.find((one) => one.type === type.id)!;
  return {
    model,
    /** Returns the columns of a step's form, or of the request form. */
    columns: (step?: number) => (step === undefined ? scheme.columns : scheme.steps[step]!.fields!).SaveIni(),
    async open(text: string, o: Opening = {}): Promise<LiveForm> {
      trees.push(tree(text));
      if (o.isBlank && !o.level) await models().GetWFSMgr().GetWfsById(scheme.id);
      const form = await openForm(type, model, tree(text), { options: scheme.options, trees: [...trees], ...o });
      await form.isReadyToSave();
      return form;
    },
  };
}
