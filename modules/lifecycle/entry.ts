import { defineModule, lpk, models } from "#client";
import { CHREMUserExtMgr, CUserExt } from "./extensions.ts";
import { CHREMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CONTRACT_INVALID_PERIOD } from "./sections.ts";

/** A to-do about an employee's record. Only the desktop pages can edit records, so a tap on it only shows a message. */
const employeeTodo = (key: string) => ({
  title: "Edit User",
  text(id: string): string {
    const employee = models().GetTodoMgr().GetTodoById(id)?.nTarget ?? 0;
    return lpk(key, { User: models().GetUserMgr().GetUserNameById(employee) });
  },
});

defineModule({
  ...module,
  globals: {
    "QXMS.MODEL": { CHREMModelMgr },
    "QXMS.MODEL.HREM": { CHREMUserExtMgr, CUserExt, CONTRACT_INVALID_PERIOD },
  },
  models: () => ({ mdlHREMMgr: new CHREMModelMgr() }),
  todos: {
    66307: employeeTodo("hr_em.prob.{User}'s probation period is about to expire"),
    66308: employeeTodo("hr_em.prob.{User}'s contract is about to expire"),
  },
});
