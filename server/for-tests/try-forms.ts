/** For tests: opens a type's forms as a request's view does it, beside the practice server. */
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
import { withWorkflowModels } from "../../src/workflow/model/workflow-models.ts";
import type { Area } from "../area.ts";
import workflowArea from "../areas/workflow-area.ts";
import type { Company } from "../company.ts";
import { requestsOf } from "../requests.ts";
import { answerInProcess, type InProcess } from "./in-process.ts";
import { tree } from "./ini.ts";
import { openForm } from "./open-form.ts";

export { lines, tree } from "./ini.ts";

export interface Practice {
  server: InProcess;
  /** What has been told to the user. */
  boxes: string[];
}

interface Given {
  /** The module's folder, for its texts; with those of others, if it needs them. The shell's tests need none. */
  module: string | readonly string[];
  /** The calls of this module, and of those that it needs. */
  areas: ((company: Company) => Area)[];
  models(): Partial<ModuleModels>;
  userId?: number;
}

const shellTexts = readMainPack("lpk", "en");

/** A fresh company, with one of its people logged in. */
export async function startPractice(given: Partial<Given> = {}): Promise<Practice> {
  const { module = [], areas = [], models: modelsOf, userId = 1 } = given;
  const own = await Promise.all([module].flat().map((name) => readPackFolder(`modules/${name}/lpk/en`)));
  setMainPack(new CLangPack(Object.assign({}, await shellTexts, ...own)));
  const server = answerInProcess([workflowArea, ...areas]);
  server.userId = userId;
  setModels(Object.assign(withWorkflowModels(new CModelMgr()), modelsOf?.()) as Models);
  await models().GetAppMgr().GetSelfInfo();
  await models().BatchRetriveList();
  const boxes: string[] = [];
  screens.showBox = ({ markup }) => boxes.push(markup);
  return { server, boxes };
}

interface Opening {
  /** A new request, or a step in which nothing has been saved. */
  isBlank?: boolean;
  editable?: boolean;
  /** 0 is the applicant's form, 1 the first step. */
  level?: number;
  /** Instead of those that the practice company has for the type. */
  options?: CConfig;
  /** What the page before has left. */
  input?: FormInput | null;
  /** As the server has it; else it has none yet. */
  request?: CWorkFlow;
}

/** The forms of one request, which share their fields. */
export function tryForms<M extends object>({ server }: Practice, type: { id: number }, Model: new () => M) {
  const model = new Model();
  const trees: CConfig[] = [];
  const scheme = requestsOf(server.company).schemes.find((one) => one.type === type.id)!;
  return {
    model,
    /** The step's columns, or those of the request. */
    columns: (step?: number) => (step === undefined ? scheme.columns : scheme.steps[step]!.fields!).SaveIni(),
    async open(text: string, o: Opening = {}): Promise<LiveForm> {
      trees.push(tree(text));
      if (o.isBlank && !o.level) await models().GetWFSMgr().GetWfsById(scheme.id);
      const form = await openForm(type, model, tree(text), { options: scheme.options, trees: [...trees], ...o });
      await form.settled();
      return form;
    },
  };
}
