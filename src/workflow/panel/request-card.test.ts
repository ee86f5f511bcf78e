// @vitest-environment jsdom
import { expect, it } from "vitest";
import { createApp } from "vue";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../app/models.ts";
import RequestCard from "./RequestCard.vue";

// The expected names are functions because this table is built before the test body runs, so the
// lookup in the models waits until startPracticeClient has finished.
it.each([
  ["the scheme's name", 1, "Leave", () => models().GetWFSMgr().GetNameById(1)],
  ["the type's name if the scheme was deleted", 999, "Leave", () => "Leave"],
  ["no name if the type has none either", 999, "", () => "\u00a0"],
])("the card of a request has an icon, an arrow and %s", async (_, Scheme, TypeDisValue, expectedName) => {
  await startPracticeClient();
  document.body.innerHTML = "<main></main>";
  // SchemeDisValue stays empty, so the name must come from the scheme's id or TypeDisValue: 999
  // with "Leave" gives "Leave".
  const row = { Scheme, SchemeDisValue: "", TypeDisValue, State: 1, Applicant: 1, TargetUID: 1, Timestamp: "" };
  createApp(RequestCard, { row }).mount("main");
  const title = document.querySelector(".record-title")!;
  // The two i elements are the icon and the arrow.
  expect([title.textContent, title.querySelectorAll("i").length]).toEqual([expectedName(), 2]);
});
