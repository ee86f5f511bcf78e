import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "../src/core/config.ts";
import { type Company, makeCompany, type Person } from "./company.ts";
import { type Acting, type Requests, requestsOf, State } from "./requests.ts";
import type { Scheme } from "./schemes.ts";
import { noPush } from "./todos.ts";
import { columns, values } from "./trees.ts";

let company: Company;
let book: Requests;
let leave: Scheme;
const approved = vi.fn();
const person = (id: number): Person => company.people.get(id)!;
const as = (id: number): Acting => ({ user: person(id), push: noPush });
const yes = { result: 0, step: 0, comments: "", form: new CConfig() };
const no = { ...yes, result: 1, comments: "too long" };
const form = (days: number) => values({ "Leave Info": { Employee: 5, Days: days } }, leave.columns);

beforeEach(() => {
  approved.mockReset();
  company = makeCompany("test");
  book = requestsOf(company);
  leave = book.addScheme({
    name: "Leave",
    type: 66579,
    options: { "Present Type": ["home"] },
    columns: { "Leave Info": { Employee: "dword", Days: "double" } },
    target: (sent) => sent.ReadDWord("Leave Info", "Employee"),
    extInfo: ({ form: sent }) => [sent.ReadDouble("Leave Info", "Days"), "a, b"],
    steps: [{ path: "U,2" }, { path: "U,3", fields: { "HR Confirm": { Remarks: "text" } } }],
    approved,
  });
});

function submitted(days = 1): string {
  const { id } = book.create(as(1), leave.id);
  book.submit(as(1), id, form(days));
  return id;
}

/** The text about a request in lists. */
const infoOf = (id: string) => book.write(book.find(id, person(1)), person(1)).ReadString("", "ExtInfo");

it("calls `approved` once, when the last step is approved", () => {
  const id = submitted(2);
  book.decide(as(2), id, yes);
  expect(approved).not.toHaveBeenCalled();
  book.decide(as(3), id, { ...yes, step: 1 });
  book.decide(as(3), id, { ...yes, step: 1 });
  expect(approved.mock.calls.map(([request]) => [request.id, request.target])).toEqual([[id, 5]]);
  expect(infoOf(id)).toBe('2,"a, b"');
});

it("has no text for lists while it is a draft", () => {
  expect(infoOf(book.create(as(1), leave.id).id)).toBe("");
});

describe("an identical repeat succeeds", () => {
  it("of a submission, a decision and a removal", () => {
    const [precursor, id] = [submitted(), book.create(as(1), leave.id).id];
    book.linkPrecursor(as(1), precursor, id);
    book.submit(as(1), id, form(1));
    expect(() => book.linkPrecursor(as(1), precursor, id)).not.toThrow();
    expect(() => book.submit(as(1), id, form(1))).not.toThrow();
    expect(() => book.submit(as(1), id, form(2))).toThrow(
      expect.objectContaining({ helpId: "err.wfe.already_submitted" }),
    );
    book.decide(as(2), id, no);
    expect(() => book.decide(as(2), id, no)).not.toThrow();
    expect(() => book.decide(as(2), id, yes)).toThrow(expect.objectContaining({ helpId: "err.wfe.already_decided" }));
    expect(() => book.decide(as(3), id, no)).toThrow(expect.objectContaining({ helpId: "err.wfe.already_decided" }));
    expect(book.find(id, person(1)).decisions).toHaveLength(1);

    const draft = book.create(as(1), leave.id).id;
    book.remove(as(1), draft);
    expect(() => book.remove(as(1), draft)).not.toThrow();
    expect(() => book.remove(as(2), draft)).toThrow(expect.objectContaining({ helpId: "err.wfe.not_exist" }));
  });
});

it("links the precursor of a rejected request, but not one that has a successor", () => {
  const [precursor, rejected] = [submitted(), book.create(as(1), leave.id).id];
  book.linkPrecursor(as(1), precursor, rejected);
  const again = book.create(as(1), leave.id).id;
  expect(() => book.linkPrecursor(as(1), precursor, again)).toThrow(
    expect.objectContaining({ helpId: "err.wfe.already_cited" }),
  );
  book.submit(as(1), rejected, form(1));
  book.decide(as(2), rejected, no);
  book.linkPrecursor(as(1), precursor, again);
  expect(book.find(precursor, person(1)).referencedBy).toBe(again);
});

it("links only precursors that the user may read, and only to a draft of the user", () => {
  const [own, foreign] = [book.create(as(1), leave.id).id, book.create(as(6), leave.id).id];
  expect(() => book.linkPrecursor(as(1), foreign, own)).toThrow(
    expect.objectContaining({ helpId: "err.wfe.not_exist" }),
  );
  const sent = submitted();
  expect(() => book.linkPrecursor(as(2), sent, own)).toThrow(expect.objectContaining({ helpId: "err.wfe.not_exist" }));
  expect(() => book.linkPrecursor(as(1), own, sent)).toThrow(
    expect.objectContaining({ helpId: "err.wfe.already_submitted" }),
  );
});

it("can be created for a user, with a to-do that stays until it is submitted", () => {
  const pushed = vi.fn();
  const checkOut = book.addScheme({
    name: "Check-out",
    type: 66306,
    columns: { "Check Out": { Name: "text", "Proposed LWD": "qword" } },
    steps: [],
  });
  const request = book.createFor(3, checkOut, { "Check Out": { Name: "Lin", "Proposed LWD": 5 } }, pushed, 9);
  expect(request.form.ReadQWord("Check Out", "Proposed LWD")).toBe("5");
  expect(pushed).toHaveBeenCalledWith(3, "Todo.Add", expect.stringContaining(request.id));
  book.markSeen(as(3), request);
  expect(book.todos.of(person(3))).toHaveLength(1);
  book.submit(as(3), request.id, request.form);
  expect([request.state, request.target, book.todos.of(person(3))]).toEqual([State.approved, 9, []]);
});

it("writes the cells of rows in the types of their section's columns", () => {
  const sheet = columns({ Sheet: { Amount: "double" } });
  expect(values({ Sheet: { "0000": { Amount: 40 } } }, sheet).ReadDouble("Sheet\\0000", "Amount")).toBe(40);
});
