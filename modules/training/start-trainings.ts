/** For tests: the module beside its practice server, with somebody logged in. */
import { type Practice, startPractice } from "../../server/try-forms.ts";
import { completeManagers } from "./complete-managers.ts";
import { CTrnModelMgr } from "./model-mgr.ts";
import trainingArea from "./practice.ts";

export async function startTrainings(userId: number): Promise<{ practice: Practice; trainings: CTrnModelMgr }> {
  const trainings = new CTrnModelMgr();
  // The practice gets the same manager that the caller gets back, so a test and the models share
  // its state.
  const own = () => ({ mdlTrnMgr: trainings });
  const practice = await startPractice({ module: "training", areas: [trainingArea], models: own, userId });
  completeManagers(trainings);
  // Emptied in place after the start, so a test finds only entries that came later.
  practice.server.asked.length = 0;
  return { practice, trainings };
}
