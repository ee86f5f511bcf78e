import { defineModule, lpk, models } from "#client";
import { CHREMUserExtMgr, CUserExt } from "./extensions.ts";
import { CHREMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { missingMonthsText } from "./sections.ts";

/** A to-do about an employee's record. Only the desktop pages can edit records, so a tap on it only shows a message. */
const makeEmployeeTodo = (textKey: string) => ({
  title: "Edit User",
  text(id: string): string {
    const employeeId = models().GetTodoMgr().GetTodoById(id)?.nTarget ?? 0;
    return lpk(textKey, { User: models().GetUserMgr().GetUserNameById(employeeId) });
  },
});

defineModule({
  ...module,
  globals: {
    "QXMS.MODEL": { CHREMModelMgr },
    "QXMS.MODEL.HREM": { CHREMUserExtMgr, CUserExt, CONTRACT_INVALID_PERIOD: missingMonthsText },
  },
  models: () => ({ mdlHREMMgr: new CHREMModelMgr() }),
  todos: {
    66307: makeEmployeeTodo("hr_em.prob.{User}'s probation period is about to expire"),
    66308: makeEmployeeTodo("hr_em.prob.{User}'s contract is about to expire"),
  },
});
