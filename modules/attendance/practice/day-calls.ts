/** The practice server's calls for attendance days and for punching by GPS. */
import { BIT_MANAGE, BITS_READ, CConfig, GetNowDate, readColumns } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { type ApiCall, permissionBitsOf, Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { CalcDistanceOnMap } from "../../../src/device/coordinates.ts";
import { CPartAttendantLog } from "../day-record.ts";
import { siteRecordSections, userRecordSections } from "../sections.ts";
import { type AttendanceDays, microsecondsPerDay, readDayNumber, toDayNumber } from "./days.ts";

const maxRowsPerPage = 200;

const measureDistanceTo = (site: { fLatitude: number; fLongitude: number }, body: CConfig): number =>
  CalcDistanceOnMap({
    fDegLAT1: site.fLatitude,
    fDegLONG1: site.fLongitude,
    fDegLAT2: body.ReadDouble("", "Latitude"),
    fDegLONG2: body.ReadDouble("", "Longitude"),
  });

/**
 * The handlers work on the shared day book and stop a call by throwing a Refusal, so code after a
 * check can rely on it. Reading goes through requireReadablePerson, changing a rule needs the
 * manage right, and a GPS punch concerns the caller alone.
 */
export function createDayRoutes(path: string, company: Company, days: AttendanceDays): Routes {
  /** Refuses the call unless the user may read this person's days. Users may read their own and their team's, HR all. */
  const requireReadablePerson = ({ user }: ApiCall, id: number): Person => {
    const person = company.findPerson(id);
    // The last operand is a number, where any common bit counts as true. The bitwise "&" binds
    // tighter than "||", so it needs no brackets.
    const mayReadDays =
      person === user || company.isManagerOf(user, person) || permissionBitsOf({ user }, "#hr.am.attend.") & BITS_READ;
    if (!mayReadDays) throw new Refusal("err.websvo.no_right", "", 403);
    return person;
  };
  const requireManageRight = (call: ApiCall) => requirePermission(call, "#hr.am.attend.", BIT_MANAGE);
  return {
    [`POST ${path}/RetriveList`]: (call) => {
      const { body } = call;
      // Without an employee in the call, users get their own days.
      const person = requireReadablePerson(call, body.ReadDWord("", "Employee", call.user.id));
      const stateLetters = body.ReadString("", "States");
      // Days are filtered before the page is cut, so the offset counts matching days and not
      // calendar days. A day must have all the letters asked for: "EA" finds "EA" but not "E", and
      // no letters let every day pass.
      const matchingDays = days
        .listRecordedDays(body.IsValueExist("", "Last Day") ? readDayNumber(call.body, "Last Day") : undefined)
        .map((day) => ({ id: days.recordIdOf(person, day), tree: days.makeDayRecord(person, day) }))
        .filter(({ tree }) => [...stateLetters].every((state) => tree.ReadString("", "StateDesc").includes(state)));
      const offset = body.ReadDWord("", "Offset");
      const response = new CConfig();
      // The limit is 20 if none is given and is capped at maxRowsPerPage: offset 40 with limit 500
      // returns the matches from 40 up to, but not including, 240.
      for (const { id, tree } of matchingDays.slice(
        offset,
        offset + Math.min(maxRowsPerPage, body.ReadDWord("", "Limit", 20)),
      )) {
        new CPartAttendantLog(id, tree).write(response.GainSubkey(id), true);
      }
      return response;
    },
    [`POST ${path}/Get`]: (call) =>
      days.makeDayRecord(requireReadablePerson(call, call.body.ReadDWord("", "UID")), readDayNumber(call.body)),
    // Only checks the query and returns no data. A range of a single day, with equal ends, is
    // accepted.
    [`POST ${path}/RegardRange`]: (call) => {
      requireReadablePerson(call, call.body.ReadDWord("", "UID"));
      if (readDayNumber(call.body, "EndDay") < readDayNumber(call.body, "BeginDay"))
        throw new Refusal("err.websvo.invalid_query", "", 400);
    },
    // only checks the right, because days are computed whenever they are read
    [`POST ${path}/Recalculate`]: requireManageRight,
    [`POST ${path}/ResetSchdRule`]: (call) => {
      requireManageRight(call);
      days.setScheduleRule(
        company.findPerson(call.body.ReadDWord("", "UID")),
        readDayNumber(call.body),
        call.body.ReadDWord("", "SchdRule"),
      );
    },
    [`PUT ${path}/GpsPunch`]: ({ user, body }) => {
      const site = company.sites.find(({ id }) => id === user.siteId);
      // A site that isn't found is read as an empty tree, so the check of the range below decides
      // instead of a failing property access.
      const { iGpsAtt } = readColumns(siteRecordSections, site?.sections ?? new CConfig());
      const { iAttendType } = readColumns(userRecordSections, user.sections);
      if (iAttendType.nAttendantType !== 4 || iGpsAtt.fPunchRange === 0)
        throw new Refusal("err.websvo.no_right", "", 403);
      const isPreview = body.ReadBool("", "OnlyCalcAttDay");
      // A preview skips the distance, and nothing is recorded for it further down. A real punch
      // exactly on the edge of the range still counts. One outside it is answered with IsValid
      // false and no times, not with an error.
      const isAccepted = isPreview || measureDistanceTo(iGpsAtt, body) <= iGpsAtt.fPunchRange;
      const response = new CConfig();
      response.WriteBool("", "IsValid", isAccepted);
      if (!isAccepted) return response;
      if (!isPreview) days.recordPunch(user, body.ReadDouble("", "Longitude"), body.ReadDouble("", "Latitude"));
      // The day goes out as microseconds at its start, the form that readDayNumber turns back into
      // a day number. The punch time starts from milliseconds, hence the factor 1000.
      response.WriteQWord("", "AttDay", toDayNumber(GetNowDate()) * microsecondsPerDay);
      response.WriteQWord("", "PunchTime", Date.now() * 1000);
      return response;
    },
  };
}
