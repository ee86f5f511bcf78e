/** The module's calls and sample data on the practice server. */
import { BIT_VIEW, BITS_READ, BITS_WRITE, type CConfig, dword, GetNowDateTime } from "#records";
import { type Company, grantPermissions } from "../../server/company.ts";
import { createDiscussionRoutes } from "../../server/discussions.ts";
import { PracticeList } from "../../server/practice-list.ts";
import { idIn, Refusal, type Routes, requirePermission } from "../../server/routes.ts";
import { makeTree } from "../../server/trees.ts";
import { NoticeBoard } from "./practice/board.ts";
import { addSampleNotices } from "./practice/seeds.ts";
import { CInfo, CPartInfo } from "./records.ts";

const apiPath = "/KVB/DAPI/GEN/IPUB/SVO/Msg";

export default function createNoticesRoutes(company: Company): Routes {
  grantPermissions(company, ["employee", "manager"], {
    mainListKeys: ["#gen.ipub."],
    rights: { "#gen.ipub.": BIT_VIEW },
  });
  grantPermissions(company, ["hr", "admin"], { mainListKeys: ["#gen.ipub."], rights: { "#gen.ipub.": BITS_READ } });

  // `notices` and `noticeBoard` refer to each other. The explicit types on both constants let
  // TypeScript check this circle, which it couldn't infer.
  const notices: PracticeList<CInfo> = new PracticeList(company, {
    path: apiPath,
    row: CPartInfo,
    record: CInfo,
    right: "#gen.ipub.msg.",
    restrictedParts: ["basic", "further"],
    filters: { nPendingState: dword("PendingState") },
    // This callback and the next use `noticeBoard`, which is assigned only further down. They may
    // therefore run only after that, when calls arrive.
    mayRead: (notice, user) => noticeBoard.mayRead(notice, user),
    // Without a filter value every notice matches. With 1, for example, only those remain that
    // `stateOf` gives as unread for the user who asks.
    matchesFilters: (notice, { nPendingState }, { user }) =>
      nPendingState === undefined || noticeBoard.stateOf(notice, user) === nPendingState,
    query: { 0: "stId", 2: "stTimestamp", 3: "nAuthor", 4: "stSubmitTime", 5: "stTitle" },
  });
  const noticeBoard: NoticeBoard = new NoticeBoard(company, notices);
  addSampleNotices(company, noticeBoard);

  // Wraps a route in a check of the write right. The result of `requirePermission` isn't used, so
  // it's only by throwing that the check keeps `run` from changing anything.
  const requireWriteRightFor =
    (run: Routes[string]): Routes[string] =>
    (call) => {
      requirePermission(call, "#gen.ipub.msg.", BITS_WRITE);
      return run(call);
    };
  /** Adds to each notice of a page whether the user has read it. */
  const makeRouteWithReadStates =
    (name: string): Routes[string] =>
    async (call) => {
      // The state differs from user to user, so it isn't stored in the notice. It is worked out
      // for each row after the list's own route has built the page.
      const page = (await notices.routes[`POST ${apiPath}/${name}`]!(call)) as CConfig;
      for (const key of page.listSubkeyNames(false)) {
        page.WriteDWord(key, "PendingState", noticeBoard.stateOf(notices.get(page.ReadQWord(key, "ID")), call.user));
      }
      return page;
    };

  // The list's own routes come first, so that entries below with the same key replace them. The
  // replacements still call the originals through `notices.routes`.
  return {
    ...notices.routes,
    [`POST ${apiPath}/RetriveList`]: makeRouteWithReadStates("RetriveList"),
    [`POST ${apiPath}/Query`]: makeRouteWithReadStates("Query"),
    [`POST ${apiPath}/Get`]: async (call) => {
      // The list's own route runs first: if it throws, the notice isn't marked as read.
      const notice = (await notices.routes[`POST ${apiPath}/Get`]!(call)) as CConfig;
      // The subkey is created only if the notice has a thread. Its mere existence tells `CInfo`
      // that the discussion is enabled.
      noticeBoard.discussionByNotice.get(idIn(call))?.writeTo(notice.GainSubkey("Diz"), call.user);
      noticeBoard.markRead(idIn(call), call);
      return notice;
    },
    [`POST ${apiPath}/Create`]: requireWriteRightFor(({ body, user }) =>
      makeTree({ ID: BigInt(noticeBoard.createDraft(body, user)) }),
    ),
    [`POST ${apiPath}/SaveDraft`]: requireWriteRightFor((call) => noticeBoard.editNotice(idIn(call), call.body)),
    [`POST ${apiPath}/Submit`]: requireWriteRightFor((call) => {
      // The edit must come first, because `publishNotice` works out the audience from the stored
      // rows. If it then refuses an empty audience, the edits stay saved.
      noticeBoard.editNotice(idIn(call), call.body);
      noticeBoard.publishNotice(idIn(call), GetNowDateTime(), call.push);
    }),
    [`DELETE ${apiPath}/Remove`]: async (call) => {
      // The readers must be listed before the removal, since their departments are read from the
      // notice. For a draft the list is empty, so nobody is told.
      const readers = noticeBoard.listPermittedReaders(idIn(call));
      await notices.routes[`DELETE ${apiPath}/Remove`]!(call);
      for (const { id } of readers) call.push(id, "IPubMsg.Remove", idIn(call));
    },
    [`DELETE ${apiPath}/ResetPendingStatus`]: requireWriteRightFor((call) =>
      noticeBoard.markUnread(idIn(call), call.push),
    ),
    [`DELETE ${apiPath}/ATT/RemoveFrom`]: requireWriteRightFor((call) => {
      // `AttID` is the file and `MsgID` the notice. The notice drops its row first, so that it
      // doesn't list a file that is already deleted.
      const fileId = idIn(call, "AttID");
      notices.change(idIn(call, "MsgID"), ({ iAttInfo }) => iAttInfo.RemoveAtt(fileId));
      company.files.delete(fileId);
    }),
    [`POST ${apiPath}/DIZ/Close`]: requireWriteRightFor(
      (call) => void noticeBoard.discussionByNotice.delete(idIn(call)),
    ),
    ...createDiscussionRoutes({
      apiPath: `${apiPath}/DIZ`,
      recordIdKey: "MsgID",
      recordIdParameter: "msg_id",
      threadOf: (id, user) => {
        notices.get(id, user);
        const thread = noticeBoard.discussionByNotice.get(id);
        // Reached if the discussion was not enabled for the notice, or was ended by `DIZ/Close` or
        // by saving without `With Diz`.
        if (!thread) throw new Refusal("err.websvo.no_record", id, 404);
        return thread;
      },
      // The author is the only recipient, whoever wrote the post.
      notificationFor: (id) => {
        const { nAuthor, stTitle: Title } = notices.get(id);
        return { recipientIds: [nAuthor], stType: "IPub/Msg/Diz", args: { Title } };
      },
    }),
  };
}
