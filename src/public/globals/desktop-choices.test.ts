// @vitest-environment jsdom
import { expect, it } from "vitest";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../app/models.ts";
import { addDesktopChoiceMethods } from "./desktop-choices.ts";

type MethodNames =
  | "GetGroupTreeData"
  | "GetCountryTreeData"
  | "GetCountryComboInfo"
  | "GetUserCConfigByNumber"
  | "GetUserEntityByNumber";
/**
 * Returning `never` lets a test pass a result wherever a type is expected, without a cast for each
 * call.
 */
type ManagerMethods = Record<MethodNames, (argument?: unknown) => never>;

it("query editors of the desktop client get departments, places and countries as rows and as trees", async () => {
  await startPracticeClient();
  addDesktopChoiceMethods();
  const users = models().GetUserMgr() as unknown as ManagerMethods;
  const places = models().getSiteAndPlaceMgr() as unknown as ManagerMethods;
  // Keeps only the texts, so the assertions don't depend on the other fields of a node.
  const textsOf = (nodes: { text: string }[]) => nodes.map(({ text }) => text);
  expect(textsOf(users.GetGroupTreeData())).toEqual(["恒远精密"]);
  expect(textsOf(places.GetCountryTreeData())).toEqual(["中国"]);
  expect((places.GetCountryComboInfo() as unknown[][]).map((row) => row[5])).toEqual(["中国"]);
  // The number "10015" and the id 15 differ, so this shows that the number was resolved to an id.
  const user: { toIni(): string } = users.GetUserCConfigByNumber("10015");
  expect(user.toIni()).toContain("ID:DWORD=15");
  // No user has the number "x", so the lookup falls back to id 0, which finds nobody.
  expect(users.GetUserEntityByNumber("x")).toBeUndefined();
});
