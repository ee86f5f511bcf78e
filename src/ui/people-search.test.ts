/*
 * Checks what a people search shows before and after the server's list arrives. Both tests first
 * load the models, then change people on the in-process server, so that the client's copy is out
 * of date. The next response is held back before the search opens; the rows are checked, the reply
 * is sent, and they are checked again.
 */
import { expect, it } from "vitest";
import { delayNextResponse, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { models, setModels } from "../app/models.ts";
import { CModelMgr } from "../model/model-mgr.ts";
import { PeopleSearch } from "./people-search.ts";

it("shows known people at once; names that load later don't change the order", async () => {
  const server = startInProcessServer([]);
  const { people } = server.company;
  setModels(new CModelMgr());
  await models().BatchRetriveList();
  const search = new PeopleSearch({ placeHolder: "", chosen() {} });
  const shown = () => search.field.state.matches.map(search.field.textOf);
  const [first, second] = [people.get(1)!, people.get(2)!];
  const texts = () => [first, second].map(({ name, employeeNumber }) => `${name} [${employeeNumber}]`);

  const reply = delayNextResponse(server);
  people.delete(1);
  second.name = "Renamed";
  const opened = search.openSearch();
  const before = shown();
  expect(before.length).toBe(30);
  search.field.state.search = first.employeeNumber;
  search.field.showMoreMatches();
  // Person 1 is already deleted on the server, but is still found among the known people.
  expect(shown()).toEqual([texts()[0]]);
  search.field.ClearFilter();
  await reply.whenHandled;
  reply.send();
  await opened;
  // The deleted person keeps the first row, and the renamed one stays second with the new name.
  expect(shown().slice(0, 30)).toEqual([before[0], texts()[1], ...before.slice(2)]);
});

it("the fallback rows disappear when a match has loaded", async () => {
  const server = startInProcessServer([]);
  setModels(new CModelMgr());
  await models().BatchRetriveList();
  const search = new PeopleSearch({ placeHolder: "", chosen() {}, fallbackRows: () => [[1, 1, "Author"]] });
  const reply = delayNextResponse(server);
  // The client still knows the old name, so "newcomer" matches nobody until the reply arrives.
  server.company.people.get(2)!.name = "Newcomer";
  const opened = search.openSearch();
  search.field.state.search = "newcomer";
  search.field.showMoreMatches();
  const shown = () => search.field.state.matches.map(search.field.valueOf);
  expect(shown()).toEqual([1]);
  await reply.whenHandled;
  reply.send();
  await opened;
  expect(shown()).toEqual([2]);
});
