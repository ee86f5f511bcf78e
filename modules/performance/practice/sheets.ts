/** Evaluations of employees by those around them, and of departments, on the practice server. */
import type { CConfig, RecordClass, Row } from "#records";
import { type Area, type Call, Refusal } from "../../../server/area.ts";
import type { Company, Person } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { todosOf } from "../../../server/todos.ts";
import { type ValueTree, values } from "../../../server/trees.ts";
import { HR360CHECKSTATUS, HRDPTCHECKSTATUS } from "../codes.ts";
import { CPart360Check, CPartDptCheck, processFilters } from "../evaluations/records.ts";
import { identities } from "../goals/plans.ts";
import { addRights, hasRole, mustBe, mustStandAt, nextKey, now, Process, type Role } from "./processes.ts";
import type { Settings } from "./settings.ts";

/**
 * Runs two kinds of evaluation as routes over config trees that are kept in a PracticeList. A
 * Sheets object per kind holds that list, the rule for who may read, and the scoring; aroundArea
 * and departmentArea describe their kind to it and add the calls that lead up to the review.
 * Changes to a stored evaluation go through edit, which takes the ID from the request body, checks
 * the state and the roles, and then hands the tree to a callback. Inside such a callback, tell
 * passes the work on to the next people. During the review, evaluate collects one sheet per
 * reviewer until the evaluation closes.
 */
interface Kind {
  path: string;
  right: string;
  row: RecordClass<Row>;
  /** The type of its to-dos. */
  todo: number;
  /**
   * Sheets itself needs just these two: it accepts sheets in `review` and moves on to `closed`.
   * The areas handle the states before them.
   */
  states: { review: number; closed: number };
  /** Whose evaluation it is, and who leads it. */
  roles: readonly Role[];
  /**
   * The value's name by the field's id; "Score\\Final Score" is the value "Final Score" in the
   * subkey "Score", and a bare name is a value at the root.
   */
  query: Record<number, string>;
}

/** What both kinds have in common: sheets that reviewers fill in, and the scores that come of them. */
class Sheets {
  readonly list: PracticeList<Process>;
  private readonly company: Company;
  private readonly o: Kind;

  constructor(company: Company, kind: Kind) {
    this.company = company;
    this.o = kind;
    this.list = new PracticeList(company, {
      path: kind.path,
      row: kind.row,
      record: Process,
      right: kind.right,
      filters: processFilters,
      // A filter that is absent or 0 lets everything through, so a state with the number 0
      // couldn't be filtered for.
      isWanted: ({ state, period }, asked) =>
        (!asked.nPeriod || asked.nPeriod === period) && (!asked.nProcState || asked.nProcState === state),
      // Reviewers are worked out anew for each question, so a change of department also changes
      // who may read.
      mayRead: ({ tree }, user) => this.isInCharge(tree, user, "clerk") || this.reviewersOf(tree).includes(user.id),
      query: Object.fromEntries(
        Object.entries(kind.query).map(([id, name]) => [
          id,
          ({ tree }: Process) => {
            const [path, value] = name.includes("\\") ? (name.split("\\") as [string, string]) : ["", name];
            // A value that isn't there yet, such as the final score before the first sheet, counts
            // as "0".
            return String(tree.ReadRawValue(path, value) ?? 0);
          },
        ]),
      ),
    });
  }

  /**
   * One matching role is enough. "clerk" isn't among the roles of either kind, so a caller that
   * wants clerks to pass has to name it.
   */
  isInCharge(tree: CConfig, user: Person, ...more: Role[]): boolean {
    return [...this.o.roles, ...more].some((role) => hasRole(tree, user, role, this.o.right));
  }

  /** The people of the departments that are named; without a name it is the one that this is about. */
  reviewersOf(tree: CConfig): number[] {
    // Holds a person's id (a number) in feedback on an employee, but a department's id (a string)
    // in a department's evaluation.
    const about = tree.ReadRawValue("", "Under Evaluation");
    const own = typeof about === "number" ? this.company.people.get(about)?.department : about;
    const entries = identities("Reviewers").read(tree, "").filter(Boolean);
    // "D,,3" has the kind "D," and no department, so it means the evaluated one; "D,12,3" has the
    // kind "D" and names department 12. Other kinds become false, which matches no department.
    const departments = entries.map(([, kind, department]) => (kind === "D," ? own : kind === "D" && department));
    // Goes through the people rather than the departments, so somebody whose department is listed
    // twice still counts once.
    const people = [...this.company.people.values()].filter(({ department }) => departments.includes(department));
    // Employees don't review themselves. A department's id never equals a person's id, so there
    // all members stay, the manager included.
    return people.map(({ id }) => id).filter((id) => id !== about);
  }

  /**
   * Checks come before the callback, the state first and then the roles, so `edit` can rely on
   * both.
   */
  edit(call: Call, states: readonly number[], roles: readonly Role[], edit: (tree: CConfig) => void): undefined {
    const id = call.body.ReadQWord("", "ID");
    // `get` is given the user and `change` isn't, so whether this user may reach the record is
    // settled here; the returned record isn't needed.
    this.list.get(id, call.user);
    this.list.change(id, ({ tree }) => {
      mustStandAt(tree, states);
      // No roles means no check here. evaluate makes use of that, because being a reviewer isn't a
      // role, and checks its users itself.
      if (roles.length > 0) mustBe(tree, call, roles, this.o.right);
      edit(tree);
    });
  }

  /** Only who has to do something now has a to-do. */
  tell(call: Call, owners: readonly number[], content: ValueTree, target = 0): void {
    const todos = todosOf(this.company);
    const id = call.body.ReadQWord("", "ID");
    const type = this.o.todo;
    // Clears this evaluation's earlier to-dos of the type for everybody, also for people who
    // aren't among the new owners.
    todos.remove((todo) => todo.type === type && todo.content.ReadQWord("", "ProcID") === id, call.push);
    // ProcID comes after the spread, so `content` can't replace the id by which the next call
    // finds these to-dos.
    for (const owner of owners)
      todos.add({ owner, type, target, content: { ...content, ProcID: BigInt(id) } }, call.push);
  }

  /** Everybody's sheet, and what comes of all of them; the last one closes the evaluation. */
  private evaluate(call: Call): undefined {
    this.edit(call, [this.o.states.review], [], (tree) => {
      const { body, user } = call;
      const reviewers = this.reviewersOf(tree);
      if (!reviewers.includes(user.id)) throw new Refusal("err.websvo.no_right", "", 403);
      // The scores are values named by item id; comment and time are put beside them in the same
      // subkey, and sumUp has to tell them apart.
      const sheet = body.ObtainSubkeyIfExist("Scores").Export();
      sheet.WriteString("", "Comments", body.ReadString("", "Comments"));
      sheet.WriteQWord("", "Timestamp", now());
      // Stored under the user's id, so evaluating again before the end replaces the earlier sheet
      // instead of adding one.
      tree.Replace(`Sheets\\${user.id}`, sheet);
      tree.WriteString("Comments", String(nextKey(tree, "Sheets") - 1), body.ReadString("", "Comments"));
      this.sumUp(tree);
      // The count is that of the sheets, including the one just stored, so sumUp must run first.
      // With three reviewers, the third person's sheet closes the evaluation; a second sheet of
      // the same person doesn't.
      const isComplete = tree.ReadDWord("Score", "Reviewer Count") === reviewers.length;
      if (isComplete) tree.WriteDWord("", "State", this.o.states.closed);
    });
  }

  /**
   * Recalculates from all stored sheets instead of adding to the last result, so a replaced sheet
   * isn't counted twice.
   */
  private sumUp(tree: CConfig): void {
    const sheets = tree.ObtainSubkeyIfExist("Sheets");
    const people = sheets.GetAllSubkeys(false);
    const scores = new Map<string, number[]>();
    for (const person of people) {
      for (const { stValue } of sheets.ObtainSubkey(person).GetAllValues(false)) {
        // Item ids consist of digits; this skips "Comments" and "Timestamp".
        if (!/^\d+$/.test(stValue)) continue;
        scores.set(stValue, [...(scores.get(stValue) ?? []), sheets.ReadDWord(person, stValue)]);
      }
    }
    // The divisor is at least 1, so sheets without any scored item give 0 and not NaN.
    const average = (list: number[]) => list.reduce((sum, score) => sum + score, 0) / Math.max(1, list.length);
    for (const [id, list] of scores) tree.WriteDouble("Score\\Items", id, average(list));
    // An average of the items' averages, so items weigh the same however many people scored them:
    // 80 and 90 for one item and 60 for another give (85 + 60) / 2 = 72.5.
    tree.WriteDouble("Score", "Final Score", average([...scores.values()].map(average)));
    tree.WriteDWord("Score", "Reviewer Count", people.length);
  }

  /** A reader gets their own sheet. */
  private answer(call: Call): CConfig {
    const { tree } = this.list.get(call.body.ReadQWord("", "ID"), call.user);
    const own = `Sheets\\${call.user.id}`;
    const answer = tree.Export();
    // Taken from the stored tree, so that "Sheets" can then leave the answer as a whole, with the
    // sheets of the others.
    if (tree.IsSubkeyExist(own)) answer.Replace("Eval", tree.ObtainSubkey(own));
    answer.RemoveSubkey("Sheets");
    addRights(call, answer, this.isInCharge(tree, call.user), this.o.right, ["basic.", "reviewers.", "score."]);
    return answer;
  }

  get area(): Area {
    return {
      ...this.list.area,
      [`POST ${this.o.path}/Get`]: (call) => this.answer(call),
      [`POST ${this.o.path}/Evaluate`]: (call) => this.evaluate(call),
    };
  }
}

/**
 * A request without reviewers keeps the stored ones; one with reviewers replaces the whole list.
 */
const takeReviewers = (tree: CConfig, body: CConfig): void => {
  if (body.IsSubkeyExist("Reviewers")) tree.Replace("Reviewers", body.ObtainSubkey("Reviewers"));
};

/** Competencies that count for everybody here: a real server takes those of the job. */
const competencies = { 0: { ID: 1, Lv: 2 }, 1: { ID: 2, Lv: 1 } };

/**
 * An evaluation goes from nPREPARING through Submit to nREVIEW, and through the last reviewer's
 * Evaluate to nCLOSED.
 */
export function aroundArea(company: Company, settings: Settings): Area {
  const path = "/KVB/DAPI/HR/PE/SVO/360";
  const right = "#hr.pe.360.";
  const { nPREPARING, nREVIEW, nCLOSED } = HR360CHECKSTATUS;
  const query = { 2: "Timestamp", 3: "Period", 4: "State", 5: "Under Evaluation", 6: "JobPos", 7: "Creator" };
  const sheets = new Sheets(company, {
    path,
    right,
    row: CPart360Check,
    todo: 66065,
    states: { review: nREVIEW, closed: nCLOSED },
    roles: ["creator"],
    query: { ...query, 8: "SubmitTime", 9: "Score\\Reviewer Count", 10: "Score\\Final Score" },
  });
  return {
    ...sheets.area,
    [`POST ${path}/Create`]: ({ user, body }) => {
      const employee = company.people.get(body.ReadDWord("", "UID"));
      if (!employee) throw new Refusal("err.websvo.invalid_user", "", 404);
      const isManager = company.isManagerOf(user, employee);
      // There is no evaluation to look at yet, so the body is passed as the tree.
      if (!isManager && !hasRole(body, user, "clerk", right)) throw new Refusal("err.websvo.no_right", "", 403);
      const tree = values({
        "Under Evaluation": employee.id,
        JobPos: body.ReadDWord("", "JobPos"),
        Creator: user.id,
        State: nPREPARING,
        Period: settings.period,
        CmpMdl: competencies,
      });
      takeReviewers(tree, body);
      return values({ ID: BigInt(sheets.list.add({ tree })) });
    },
    [`POST ${path}/SaveDraft`]: (call) =>
      sheets.edit(call, [nPREPARING], ["creator", "clerk"], (tree) => takeReviewers(tree, call.body)),
    [`POST ${path}/Submit`]: (call) =>
      sheets.edit(call, [nPREPARING], ["creator", "clerk"], (tree) => {
        takeReviewers(tree, call.body);
        const reviewers = sheets.reviewersOf(tree);
        // Without reviewers nobody could hand in a sheet, and the evaluation would stay in review.
        // This happens, for example, if the employee is the only member of the one department
        // listed.
        if (reviewers.length === 0) throw new Refusal("err.pe.emp.none_reviewer");
        tree.WriteDWord("", "State", nREVIEW);
        tree.WriteQWord("", "SubmitTime", now());
        const target = tree.ReadDWord("", "Under Evaluation");
        sheets.tell(call, reviewers, { "Caused By": 1 }, target);
      }),
  };
}

/**
 * Sent as "Caused By" in the to-dos of department evaluations, to tell which step is waiting.
 */
const [submit, approve, isRejected, evaluate] = [1, 2, 3, 4];

/**
 * The head reports while nPREPARING, and Submit passes the evaluation to the second manager as
 * nSUBMITTED. Approve either opens the review or returns it to nPREPARING, and the head may submit
 * again.
 */
export function departmentArea(company: Company, settings: Settings): Area {
  const path = "/KVB/DAPI/HR/PE/SVO/Dpt";
  const right = "#hr.pe.dpt.";
  const { nPREPARING, nSUBMITTED, nREVIEW, nCLOSED } = HRDPTCHECKSTATUS;
  const people = { 6: "Manager", 7: "2rd Manager", 8: "Trustee", 9: "2rd Trustee" };
  const sheets = new Sheets(company, {
    path,
    right,
    row: CPartDptCheck,
    todo: 66064,
    states: { review: nREVIEW, closed: nCLOSED },
    roles: ["head", "second"],
    query: {
      ...{ 2: "Timestamp", 3: "Period", 4: "State", 5: "Under Evaluation", ...people },
      ...{ 10: "SubmitTime", 11: "Score\\Reviewer Count", 12: "Score\\Final Score" },
    },
  });
  const takeTargets = (tree: CConfig, body: CConfig): void => {
    takeReviewers(tree, body);
    const category = body.ReadString("", "TargetCategory");
    // Without a category the targets stay as they are, so a decision can be saved without choosing
    // them again.
    if (category === "") return;
    const targets = settings.targetsOf(category);
    // Also refused if the category exists but all its targets are deprecated, since targetsOf
    // leaves those out.
    if (targets.IsEmpty()) throw new Refusal("err.pe.dpttar.cat_notexist", category);
    tree.Replace("Targets", targets);
  };
  // The department's id is a string and doesn't fit the numeric `target`, so it travels in the
  // content.
  const tell = (call: Call, tree: CConfig, owners: readonly number[], cause: number) =>
    sheets.tell(call, owners, { "Caused By": cause, DptID: tree.ReadString("", "Under Evaluation") });
  // `then` runs in the same edit, after the report is in the tree; saving a draft is the same call
  // without it.
  const takeReport = (call: Call, then: (tree: CConfig) => void = () => {}) =>
    sheets.edit(call, [nPREPARING], ["head"], (tree) => {
      tree.WriteString("", "Report", call.body.ReadString("", "Report"));
      then(tree);
    });
  const takeDecision = (call: Call, then: (tree: CConfig) => void = () => {}) =>
    sheets.edit(call, [nSUBMITTED], ["second", "clerk"], (tree) => {
      takeTargets(tree, call.body);
      tree.WriteString("", "ApproveComm", call.body.ReadString("", "Comments"));
      then(tree);
    });
  return {
    ...sheets.area,
    [`POST ${path}/Create`]: (call) => {
      const { body, user } = call;
      if (!hasRole(body, user, "clerk", right)) throw new Refusal("err.websvo.no_right", "", 403);
      const department = company.groups.find(({ id }) => id === body.ReadString("", "DptID"));
      const manager = department && company.people.get(department.manager);
      // Covers both an unknown department and one whose manager isn't found.
      if (!manager) throw new Refusal("err.websvo.no_record", "", 404);
      const tree = values({
        "Under Evaluation": department.id,
        Manager: manager.id,
        "2rd Manager": company.managerOf(manager),
        State: nPREPARING,
        Period: settings.period,
      });
      takeTargets(tree, body);
      const id = sheets.list.add({ tree });
      // tell reads the id from the body, as for calls on an existing evaluation, and a Create
      // request doesn't know it yet.
      body.WriteQWord("", "ID", id);
      tell(call, tree, [manager.id], submit);
      return values({ ID: BigInt(id) });
    },
    [`PUT ${path}/SaveReportDraft`]: (call) => takeReport(call),
    [`PUT ${path}/Submit`]: (call) =>
      takeReport(call, (tree) => {
        tree.WriteDWord("", "State", nSUBMITTED);
        tree.WriteQWord("", "SubmitTime", now());
        tell(call, tree, [tree.ReadDWord("", "2rd Manager")], approve);
      }),
    [`POST ${path}/SaveApproveDraft`]: (call) => takeDecision(call),
    [`POST ${path}/Approve`]: (call) =>
      takeDecision(call, (tree) => {
        // 0 approves; any other result rejects.
        const isApproved = call.body.ReadDWord("", "Result") === 0;
        const reviewers = sheets.reviewersOf(tree);
        // A rejection needs no reviewers, since the evaluation goes back to the head.
        if (isApproved && reviewers.length === 0) throw new Refusal("err.pe.emp.none_reviewer");
        tree.WriteDWord("", "State", isApproved ? nREVIEW : nPREPARING);
        tree.WriteDWord("", "Approver", call.user.id);
        tree.WriteQWord("", "ApproveTime", now());
        if (isApproved) tell(call, tree, reviewers, evaluate);
        else tell(call, tree, [tree.ReadDWord("", "Manager")], isRejected);
      }),
    [`DELETE ${path}/ATT/RemoveFrom`]: (call) => {
      const { body } = call;
      // This call names the evaluation ProcID, while edit looks for ID.
      body.WriteQWord("", "ID", body.ReadQWord("", "ProcID"));
      return sheets.edit(call, [nPREPARING], ["head", "clerk"], (tree) =>
        tree.RemoveSubkey(`Attachments\\${body.ReadQWord("", "AttID")}`),
      );
    },
  };
}
