/*
 * Lets the client's `PagedService` talk to the server's `PracticeList` within one process, so that
 * both sides of the list protocol are checked together. Before each test, a new server and a list
 * of 45 slips replace the shared `server` and `slips`. The tests send requests through `manager`
 * and compare the answers with what the numbering of the slips predicts. Requests are made as the
 * person in `server.userId`; the counts expected before a test changes it hold only for person 4,
 * who may read every slip.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "../src/core/config.ts";
import { defineRecord, dword, qword, sentIfNonZero, text } from "../src/core/record.ts";
import { PagedService } from "../src/model/paged-service.ts";
import { grantPermissions } from "./company.ts";
import { type InProcessServer, startInProcessServer } from "./for-tests/in-process.ts";
import { PracticeList } from "./practice-list.ts";
import { Refusal } from "./routes.ts";

const slip = { stId: qword("ID"), nEmployee: dword("Employee"), nState: dword("State"), stRemarks: text("Remarks") };
class CPartSlip extends defineRecord({ stId: slip.stId, nState: slip.nState }) {}
class CSlip extends defineRecord(slip) {}
/**
 * `nState` is compared with the record's member of the same name. Records have no member
 * `stAfter`, so the comparison of equal values lets it pass and `matchesFilters` decides.
 */
const filters = { nState: sentIfNonZero(dword("State")), stAfter: sentIfNonZero(qword("After")) };

class CSlipMgr extends PagedService<CPartSlip, CSlip> {
  apiPath = "HR/Slip";
  rowClass = CPartSlip;
  recordClass = CSlip;
  RetriveList = this.defineListRequest(filters);
  Remove = this.defineRequest("DELETE Remove", qword("ID"));
  Query = this.defineRequest(
    "POST Query",
    () => {
      // The tree has to be built when the request is made: `slips` is still unset when `manager`
      // is constructed.
      const tree = new CConfig();
      tree.WriteDWord("SlipQuery", "Limit", 10);
      // The first number is a key of `query` in the declaration below: 1 stands for the remarks, 2
      // for the id. As all remarks begin with "March", it takes the second condition to single out
      // one slip.
      const conditions = [
        [1, 6, "march *"],
        [2, 0, slips.entries()[1]![0]],
      ] as const;
      conditions.forEach(([field, operator, value], index) => {
        const key = `SlipQuery\\Expr\\000${index}`;
        tree.WriteDWord(key, "Field", field);
        tree.WriteDWord(key, "Oper", operator);
        tree.WriteString(key, "Rhs", value);
      });
      return tree;
    },
    (response) => response.listSubkeyNames(false).map((key) => response.ReadQWord(key, "ID")),
  );
}

let slips: PracticeList<CSlip, typeof filters>;
let server: InProcessServer;
const manager = new CSlipMgr();

beforeEach(() => {
  server = startInProcessServer([
    (company) => {
      slips = new PracticeList(company, {
        path: "/KVB/DAPI/HR/Slip",
        row: CPartSlip,
        record: CSlip,
        right: "#hr.slip.",
        filters,
        mayRead: ({ nEmployee }, user) => nEmployee === user.id || user.id === 4,
        // Ids are decimal strings of 64-bit numbers. As strings, "9" would come after "10", and as
        // ordinary numbers large ids would lose digits.
        matchesFilters: ({ stId }, { stAfter = "0" }) => BigInt(stId) > BigInt(stAfter),
        query: { 1: ({ stRemarks }) => stRemarks, 2: ({ stId }) => stId },
      });
      // The last slip, number 44, belongs to person 1 and has state 3, so the newest states are 3,
      // 2, 1, 3. Person 1 owns the 23 even numbers.
      for (let number = 0; number < 45; number += 1) {
        slips.add({ nEmployee: 1 + (number % 2), nState: 1 + (number % 3), stRemarks: `March ${number}` });
      }
      return slips.routes;
    },
  ]);
});

const states = async (query: Parameters<typeof manager.RetriveList>[0]) => {
  const result = await manager.RetriveList(query);
  return result.bOk ? result.value.map(({ nState }) => nState) : result.stErrId;
};

it("returns pages of the records that match the filters and that the user may read, the newest first", async () => {
  expect(await states({ nLimit: 4 })).toEqual([3, 2, 1, 3]);
  expect(await states({ nOffset: 40, nLimit: 20 })).toHaveLength(5);
  expect(await states({ nState: 2, nLimit: 100 })).toHaveLength(15);
  expect(await states({ stAfter: slips.entries()[41]![0], nLimit: 100 })).toHaveLength(3);
  server.userId = 1;
  expect(await states({ nLimit: 100 })).toHaveLength(23);
});

it("finds records by conditions, also by 64-bit ids", async () => {
  expect(await manager.Query()).toEqual({ bOk: true, value: [slips.entries()[1]![0]] });
});

it("refuses to read or remove a record without the permission", async () => {
  const [own, foreign] = slips.entries().map(([id]) => id);
  server.userId = 1;
  expect(await manager.GetById(own!)).toMatchObject({ bOk: true, value: { stId: own, stRemarks: "March 0" } });
  // A slip of somebody else is reported as missing, not as forbidden.
  expect(await manager.GetById(foreign!)).toMatchObject({ bOk: false, stErrId: "err.websvo.no_record" });
  expect(await manager.Remove(own!)).toMatchObject({ stErrId: "err.websvo.no_right" });
  grantPermissions(server.company, "employee", { rights: { "#hr.slip.": 4 } });
  expect(await manager.Remove(own!)).toMatchObject({ bOk: true });
  expect(slips.entries()).toHaveLength(44);
});

it("keeps a record unchanged if a change throws half way", () => {
  const [id] = slips.entries()[0]!;
  const edit = (slip: CSlip) => {
    // `get` hands out a record newly made from the stored tree, so this assignment is lost when
    // the throw skips the storing.
    slip.nState = 9;
    throw new Refusal("err.test");
  };
  expect(() => slips.change(id, edit)).toThrow(Refusal);
  expect(slips.get(id).nState).toBe(1);
});
