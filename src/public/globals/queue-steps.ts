/** Functions that third-party code calls as steps of its task queues. They store results in the queue's variables. */
import { phone } from "../../app/phone.ts";
import { addPrototypeMethods } from "../../core/add-to-prototype.ts";
import { CConfig } from "../../core/config.ts";
import { pause } from "../../core/pause.ts";
import { makeToken } from "../../core/text.ts";
import { GroupRequests } from "../../messaging/group-calls.ts";
import { CInstantMessageMgr } from "../../messaging/message-mgr.ts";
import { CAppMgr } from "../../model/app-mgr.ts";
import type { Result } from "../../model/service.ts";
import { CUserMgr } from "../../model/user-mgr.ts";
import { doNothing } from "./do-nothing.ts";
import type { RequestQueue } from "./task-queue.ts";

/** Records a voice message. Sets the variables "bIsRecordingOk" and "iRecordingResult". */
export async function StartRecording(queue: RequestQueue, { nDuration = 60 } = {}): Promise<void> {
  const clip = await phone()
    ?.record?.(nDuration)
    .catch(() => null);
  queue.SetVar("bIsRecordingOk", Boolean(clip));
  if (clip) queue.SetVar("iRecordingResult", clip);
  queue.GoNext();
}

type QueueStep<G> = (manager: CInstantMessageMgr, queue: RequestQueue, args: G) => Promise<void>;

/** Makes a step that sends a request. Calls `done` after a success. */
function makeQueueStep<G, V>(
  send: (args: G) => Promise<Result<V>>,
  done?: (manager: CInstantMessageMgr, args: G, value: V, queue: RequestQueue) => void,
): QueueStep<G> {
  return async (manager, queue, args) => {
    const result = await send(args);
    queue.SetAjaxOk(result.bOk);
    if (result.bOk) {
      done?.(manager, args, result.value, queue);
    } else {
      queue.SetVar("stErrorId", result.stErrId);
      queue.SetVar("stErrorInfo", result.stErrMsg);
    }
    queue.GoNext();
  };
}

const conversationGroupRequests = new GroupRequests();

interface UserOptionQuery {
  nUserId: number;
  stKey: string;
  stName: string;
}

/** Loads users that the tables lack. */
async function RetriveUserPortraitByIds(userMgr: CUserMgr, queue: RequestQueue, ids: number[]): Promise<void> {
  await Promise.all(ids.map((id) => userMgr.fetchName(id)));
  queue.GoNext();
}

/** Stores the option's value in the variable "mixValue" of the queue. */
async function GetUserFendOptValue(userMgr: CUserMgr, queue: RequestQueue, option: UserOptionQuery): Promise<void> {
  const result = await userMgr.loadUserWithoutSelecting({ nId: option.nUserId });
  const userOptions = result.bOk ? result.value.cfgFendOpt : new CConfig();
  queue.SetVar("mixValue", userOptions.ReadRawValue(option.stKey, option.stName) ?? "");
  queue.GoNext();
}

/** Adds methods to the managers that only third-party code calls. */
export function addThirdPartyManagerMethods(): void {
  addPrototypeMethods(CAppMgr.prototype, { InitUCLInfo: doNothing });
  addPrototypeMethods(CUserMgr.prototype, {
    RetriveUserPortraitByIds,
    GetUserFendOptValue,
  });
  addPrototypeMethods(CInstantMessageMgr.prototype, {
    /** Runs a task that sends one request. The next task starts after the callback of this request. */
    AppendTask(manager: CInstantMessageMgr, task: () => unknown) {
      void manager.enqueueRequest(async () => {
        const { Ajax } = manager;
        let requestPromise: Promise<unknown> | undefined;
        manager.Ajax = (options) => {
          const result = Ajax.call(manager, options);
          requestPromise = result;
          return result;
        };
        try {
          task();
        } finally {
          manager.Ajax = Ajax;
        }
        await requestPromise;
        await pause(0);
      });
    },
    Create: makeQueueStep(
      ({ stMembers }: { stMembers: string }) =>
        conversationGroupRequests.createGroup({ stMembers, stToken: makeToken() }),
      (_mdl, _given, { stGID }, queue) => queue.SetVar("stGID", stGID),
    ),
    AddMembers: makeQueueStep(conversationGroupRequests.addMembers),
    RemoveMembers: makeQueueStep(conversationGroupRequests.removeMembers),
    Rename: makeQueueStep(conversationGroupRequests.renameGroup, (manager, { stGID, stName }) =>
      manager.UpdateConJInfo({ stConJId: stGID, stGrpName: stName }),
    ),
    ChangeLeader: makeQueueStep(conversationGroupRequests.changeLeader),
  });
}
