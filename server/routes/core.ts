/** Routes for the logged-in user, their settings, the company's lists and the long poll. */
import { CConfig } from "../../src/core/config.ts";
import { BIT_VIEW, BITS_READ } from "../../src/core/permissions.ts";
import { makeServerTree, writeColumns } from "../../src/core/record.ts";
import {
  CNamed,
  CPartGroup,
  CPartUser,
  CSite,
  CUser,
  CUserTableRow,
  loggedInUserColumns,
} from "../../src/model/records/company.ts";
import { browserSettingsColumns } from "../../src/model/records/settings.ts";
import type { Company, Department, NamedRecord, Person } from "../company.ts";
import type { EventQueue } from "../events.ts";
import { localize } from "../localize.ts";
import { permissionBitsOf, Refusal, type Routes } from "../routes.ts";
import { makeTree, type ValueTree } from "../trees.ts";
import { localeOf } from "./client.ts";

/**
 * Time limit that the Wait route gives to `waitForEvents`, here 50 seconds.
 */
const longPollTimeoutMs = 50_000;

/**
 * Writes the short row of a person into `tree`. The two list routes pass a subkey of a larger tree
 * and ignore the result, while GetMinInfo passes a new tree and returns the result as its
 * response. A change of the columns therefore shows in all three routes.
 */
function writeUserRow(company: Company, person: Person, tree: CConfig): CConfig {
  const { name, alias, employeeNumber, searchPhrase, siteId, departmentId, status, portraitFileId } = person;
  const userValues = {
    stName: name,
    stAlias: alias,
    stNumber: employeeNumber,
    stSp: searchPhrase,
    nSite: siteId,
    stDepartment: departmentId,
    stBranch: company.branchIdOf(departmentId),
    nStatus: status,
    iBasic: { stPortrait: portraitFileId },
  };
  return makeServerTree(CPartUser, userValues, tree);
}

/**
 * Serves both as a row of the batch list and as the base of the Group/Get response, to which
 * `writeSections` then adds the sections. The name doubles as the search phrase `stSp`, because a
 * department has none of its own here.
 */
function writeDepartmentRow({ name, parentId, managerId, costCenterId }: Department, tree: CConfig): CConfig {
  return makeServerTree(
    CPartGroup,
    { stName: name, stSp: name, stParent: parentId, nMgr: managerId, nCCenter: costCenterId },
    tree,
  );
}

/**
 * Records without a parent get `nParent` 0, so lists without a hierarchy can share this writer
 * with those that have one.
 */
const writeNamedRecord = ({ name, parentId = 0 }: NamedRecord, tree: CConfig): CConfig =>
  makeServerTree(CNamed, { stName: name, stSp: name, nParent: parentId }, tree);

/**
 * Builds the base of the User/Get response, without sections. The manager is worked out by the
 * company from the person, not stored in the record. The extension is 100 plus the id, so user 7
 * has "107"; RetriveList uses the same formula, and both must change together.
 */
function writeUserRecord(company: Company, person: Person): CConfig {
  const { id, name, employeeNumber, departmentId, siteId, mobile, userTypeId, status, hireDay } = person;
  return makeServerTree(CUser, {
    stName: name,
    stNumber: employeeNumber,
    stBranch: company.branchIdOf(departmentId),
    stDepartment: departmentId,
    nSite: siteId,
    _nMgr: company.managerIdOf(person),
    iBasic: {
      iContact: { stMobile: mobile, stTel: "021-5550100", stExt: String(100 + id) },
      iRecruitment: { nType: userTypeId, nStatus: status, stLastrehireday: hireDay },
    },
    cfgFendOpt: person.clientSettings,
  });
}

/** Writes the user's permissions for all sections of business modules, and the sections that the user may read. */
function writeSections(
  tree: CConfig,
  sections: CConfig | undefined,
  permissionsFor: (section: string) => number,
): CConfig {
  // A person, department or site without sections skips the loop, and the tree comes back as it
  // was.
  for (const name of sections?.listSubkeyNames(false) ?? []) {
    const permissionBits = permissionsFor(name);
    // The bits are written for sections that the user may not read too. With bits 0, a section is
    // listed under `_PermInfo` but its content is left out, because only the next line depends on
    // `BITS_READ`.
    tree.WriteDWord("_PermInfo", name, permissionBits);
    if (permissionBits & BITS_READ) tree.Replace(`Ext.\\${name}`, sections!.ObtainSubkey(name));
  }
  return tree;
}

export interface InstalledModule {
  stBModName: string;
  stVer: string;
}

export function createUserAndCompanyRoutes(
  company: Company,
  events: EventQueue,
  listModules: () => Promise<InstalledModule[]>,
): Routes {
  return {
    "GET /KVB/LCore/Self/Get": async ({ user }) => {
      // The caller must have an account: the `!` checks nothing at run time, and the destructuring
      // would throw without one.
      const { rights, mainListKeys, readRights, isSuperUser } = user.account!;
      // Properties are evaluated in order, so `latestNumber` is read after `listModules` has
      // resolved, not when the request came in.
      const currentUserInfo = {
        nId: user.id,
        bSuper: isSuperUser,
        cfgRights: makeTree(rights),
        gstWindows: mainListKeys,
        gstReadable: readRights,
        gModules: await listModules(),
        stLastEvent: String(events.latestNumber),
      };
      return writeColumns(loggedInUserColumns, new CConfig(), currentUserInfo, true);
    },
    "PUT /KVB/LCore/Self/SetPushToken": () => undefined,
    "GET /KVB/LCore/Settings/Get": ({ user, header }) => {
      const { standardSettings, customSettings } = user.account!;
      // A stored locale wins. Otherwise the browser's language decides: "zh-CN,en" gives "chs",
      // and a missing header gives "en".
      const stLocale = standardSettings.stLocale ?? localeOf(header("accept-language"));
      // The spread makes a new object, so the locale picked from the header isn't saved in the
      // account. Until the user stores one, each request can give another language.
      const settings = { iStd: { ...standardSettings, stLocale }, cfgCust: customSettings, cfgInfo: new CConfig() };
      return writeColumns(browserSettingsColumns, new CConfig(), settings, true);
    },
    "PUT /KVB/LCore/Settings/Set": ({ user, body }) => {
      const account = user.account!;
      // Each half of the settings is replaced only if the body has its subkey. A body with just
      // `CUST` leaves the standard settings alone.
      if (body.IsSubkeyExist("STD")) account.standardSettings = browserSettingsColumns.iStd.read(body, "");
      // The account keeps a copy, separate from the tree of the request.
      if (body.IsSubkeyExist("CUST")) account.customSettings = body.ObtainSubkey("CUST").copySubtree();
    },
    "GET /KVB/LCore/BatchRetriveList": (call) => {
      const tree = new CConfig();
      // Rows are keyed by id: the row of user 7 is at `User\Content\7`, and those of the other
      // lists follow the same pattern.
      for (const person of company.people.values()) {
        writeUserRow(company, person, tree.GainSubkey(`User\\Content\\${person.id}`));
      }
      for (const department of company.departments)
        writeDepartmentRow(department, tree.GainSubkey(`Group\\Content\\${department.id}`));
      const { sites, places, costCenters, roles, userTypes } = company;
      // The keys are the names of the lists in the response, so renaming one changes what the
      // client receives.
      const recordsByListName = {
        Site: sites,
        Place: places,
        CostCenter: costCenters,
        Role: roles,
        UserType: userTypes,
      };
      for (const [list, records] of Object.entries(recordsByListName)) {
        for (const record of records) writeNamedRecord(record, tree.GainSubkey(`${list}\\Content\\${record.id}`));
      }
      // These writers get the call, so their output can depend on the user. The rows above are the
      // same for everybody.
      for (const [name, write] of Object.entries(company.listWriters)) write(call, tree.GainSubkey(name));
      return tree;
    },
    "GET /KVB/LCore/User/RetriveMinInfoList": () => {
      const tree = new CConfig();
      // The rows equal those of the batch list, but sit one level higher, at `Content\7` instead
      // of `User\Content\7`.
      for (const person of company.people.values())
        writeUserRow(company, person, tree.GainSubkey(`Content\\${person.id}`));
      return tree;
    },
    "GET /KVB/LCore/User/RetriveList": () => {
      const tree = new CConfig();
      for (const person of company.people.values()) {
        const { id, userTypeId, mobile } = person;
        // These are columns that the row from `writeUserRow` lacks: type, manager, mobile number
        // and extension.
        const userRowValues = {
          nType: userTypeId,
          nMgr: company.managerIdOf(person),
          stMobile: mobile,
          stExt: String(100 + id),
        };
        makeServerTree(CUserTableRow, userRowValues, tree.GainSubkey(`Content\\${id}`));
      }
      return tree;
    },
    "GET /KVB/LCore/User/GetAdvOpt": () =>
      makeTree({
        HR: {
          "Exit Reasons": ["个人发展|Career change", "家庭原因|Family reasons", "合同到期|End of contract"].map(
            localize,
          ),
          "Cert. Category": {
            [localize("技能|Skills")]: ["电工证|Electrician", "叉车证|Forklift operator"].map(localize),
          },
        },
        "Default Enable NEI Wizard": true,
      }),
    "POST /KVB/LCore/User/GetMinInfo": ({ body }) =>
      writeUserRow(company, company.findPerson(body.ReadDWord("", "ID")), new CConfig()),
    "POST /KVB/LCore/User/Get": ({ body, user }) => {
      const person = company.findPerson(body.ReadDWord("", "ID"));
      const isManager = company.isManagerOf(user, person);
      // A section is private if its name starts with one of the prefixes. With a prefix "#hr.am.",
      // "#hr.am.x" would be private and "#hr.x" would not.
      const isPrivateSection = (name: string) =>
        company.privateSectionPrefixes.some((prefix) => name.startsWith(prefix));
      // Users may view all sections of their own record, and managers those of their people except
      // the private ones. For a private section, a manager needs a permission like anyone else.
      // `===` compares objects, so it relies on `findPerson` returning the very object that the
      // call has as its user.
      const mayAlwaysRead = (name: string) => user === person || (isManager && !isPrivateSection(name));
      return writeSections(
        writeUserRecord(company, person),
        person.sections,
        (name) => permissionBitsOf({ user }, name) | (mayAlwaysRead(name) ? BIT_VIEW : 0),
      );
    },
    "POST /KVB/LCore/Group/Get": ({ body, user }) => {
      // Department ids are text, unlike the numeric ids of users and sites.
      const department = company.findDepartment(body.ReadString("", "ID"));
      const isManager = department.managerId === user.id;
      // The manager gets `BIT_VIEW` on top of any bits from their permissions. Unlike in User/Get,
      // no section is held back as private. Only the manager entered in this department counts,
      // not those of its parents.
      const permissionsFor = (name: string) => permissionBitsOf({ user }, name) | (isManager ? BIT_VIEW : 0);
      return writeSections(writeDepartmentRow(department, new CConfig()), department.sections, permissionsFor);
    },
    "POST /KVB/LCore/Site/Get": ({ body, user }) => {
      const site = company.sites.find(({ id }) => id === body.ReadDWord("", "ID"));
      if (!site) throw new Refusal("err.basic.site.loadcfg", "", 404);
      // every user may read a site's sections, because they contain the rules for its employees
      return writeSections(
        makeServerTree(CSite, { stName: site.name }),
        site.sections,
        (name) => permissionBitsOf({ user }, name) | BIT_VIEW,
      );
    },
    "POST /KVB/LCore/Wait": async ({ user, body, session }) => {
      // `Last` is a 64-bit value read as text. As a number it is exact up to 2^53.
      const newEvents = await events.waitForEvents(
        user.id,
        Number(body.ReadQWord("", "Last")),
        longPollTimeoutMs,
        session,
      );
      // Events are keyed by their position, padded to three digits: 7 becomes "007", so sorting
      // the keys as text keeps the order for up to 1000 events. An event without a time gets no
      // `Time` value, because spreading undefined or an empty string adds nothing.
      const eventEntries = newEvents.events.map(({ type: Key, data: Data, time }, index): [string, ValueTree] => {
        return [String(index).padStart(3, "0"), { Key, Data, ...(time && { Time: BigInt(time) }) }];
      });
      // `Last` is sent even if there are no events, and a client can pass it in its next call.
      return makeTree({
        Last: BigInt(newEvents.lastNumber),
        Limit: newEvents.mayLackEvents,
        Events: Object.fromEntries(eventEntries),
      });
    },
  };
}
