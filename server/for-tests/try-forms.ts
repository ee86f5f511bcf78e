/** Opens the forms of a request type without a page, with a practice server in the same process. */
import { readMainPack, readPackFolder } from "../../scripts/language-packs.ts";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { type Models, models, setModels } from "../../src/app/models.ts";
import { pageUi } from "../../src/app/page-ui.ts";
import type { CConfig } from "../../src/core/config.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import type { FormInput } from "../../src/workflow/forms/form-input.ts";
import type { LiveForm } from "../../src/workflow/forms/live-form.ts";
import type { CWorkFlow } from "../../src/workflow/model/workflow.ts";
import { addWorkflowManagers } from "../../src/workflow/model/workflow-models.ts";
import type { Company } from "../company.ts";
import { requestStoreOf } from "../requests.ts";
import createWorkflowRoutes from "../routes/workflow-routes.ts";
import type { Routes } from "../routes.ts";
import { type InProcessServer, startInProcessServer } from "./in-process.ts";
import { parseTree } from "./ini.ts";
import { openForm } from "./open-form.ts";

export { linesOf as lines, parseTree as tree } from "./ini.ts";

export interface PracticeClient {
  server: InProcessServer;
  /** Texts of the message boxes so far. */
  boxTexts: string[];
}

interface PracticeClientOptions {
  /** Names of the modules whose texts are needed. */
  module: string | readonly string[];
  /** Routes of the modules. */
  routeCreators: ((company: Company) => Routes)[];
  models(): Partial<ModuleModels>;
  userId?: number;
}

const mainLanguagePack = readMainPack("lpk", "en");

/** Creates a company and logs one of its people in. */
export async function startPracticeClient(given: Partial<PracticeClientOptions> = {}): Promise<PracticeClient> {
  const { module = [], routeCreators = [], models: modelsOf, userId = 1 } = given;
  const moduleTexts = await Promise.all([module].flat().map((name) => readPackFolder(`modules/${name}/lpk/en`)));
  setLanguagePack(new CLangPack(Object.assign({}, await mainLanguagePack, ...moduleTexts)));
  const server = startInProcessServer([createWorkflowRoutes, ...routeCreators]);
  server.userId = userId;
  setModels(Object.assign(addWorkflowManagers(new CModelMgr()), modelsOf?.()) as Models);
  await models().getLoggedInUserMgr().loadLoggedInUser();
  await models().BatchRetriveList();
  const boxTexts: string[] = [];
  pageUi.showBox = ({ markup }) => boxTexts.push(markup);
  return { server, boxTexts };
}

interface FormOptions {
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
export function prepareForms<M extends object>({ server }: PracticeClient, type: { id: number }, Model: new () => M) {
  const model = new Model();
  const formTrees: CConfig[] = [];
  const scheme = requestStoreOf(server.company).schemes.find((one) => one.type === type.id)!;
  return {
    model,
    /** Returns the columns of a step's form, or of the request form. */
    exportColumns: (step?: number) => (step === undefined ? scheme.columns : scheme.steps[step]!.fields!).toIni(),
    async open(formText: string, options: FormOptions = {}): Promise<LiveForm> {
      formTrees.push(parseTree(formText));
      if (options.isBlank && !options.level) await models().GetWFSMgr().loadAsCurrentScheme(scheme.id);
      const form = await openForm(type, model, parseTree(formText), {
        options: scheme.options,
        trees: [...formTrees],
        ...options,
      });
      await form.isReadyToSave();
      return form;
    },
  };
}
