/** Texts of to-dos and messages about evaluations. This client can't open evaluations: users need the desktop pages. */
import { lpk, models } from "#client";

/** Language keys in the order of the to-do's "Caused By", which begins with 1. */
const todoTextKeys = {
  department: [
    "hr_pe.dpt.A {Department} PE process is waiting for submit",
    "hr_pe.dpt.A {Department} PE process is waiting for approve",
    "hr_pe.dpt.A {Department} PE process is rejected",
    "hr_pe.dpt.A {Department} PE process is waiting for evaluate",
  ],
  feedback360: ["hr_pe.dpt.{Employee}'s 360 degree PE process is waiting for evaluate"],
  employee: [
    "hr_pe.emp.{Employee}'s PE process is waiting for submit",
    "hr_pe.emp.{Employee}'s PE process is waiting for edit",
    "hr_pe.emp.{Employee}'s PE process is waiting for approve",
    "hr_pe.emp.{Employee}'s PE process is rejected",
    "hr_pe.emp.A Scheduled task is expiring",
    "hr_pe.emp.A {Employee}'s Scheduled task is waiting for evaluate",
  ],
};

/**
 * The outer call fixes the list of keys when the module loads. The managers are looked up only
 * when a text is needed, so they needn't exist before that.
 */
const makeTodoTextGetter = (keys: readonly string[]) => (id: string) => {
  const todo = models().GetTodoMgr().GetTodoById(id);
  // "Caused By" counts from 1: for a department, 2 becomes index 1, the text about waiting for
  // approval. A value of 0, or one past the end of the list, finds no key.
  const textKey = todo && keys[todo.cfgContent.ReadDWord("", "Caused By") - 1];
  // Covers both an unknown to-do and an unknown cause.
  if (!textKey) return "";
  const userMgr = models().GetUserMgr();
  // Both names are passed for every text, though a text may use just one. An unknown department
  // becomes "".
  return lpk(textKey, {
    Employee: userMgr.GetUserNameById(todo.nTarget),
    Department: userMgr.findDepartment(todo.cfgContent.ReadString("", "DptID"))?.stName ?? "",
  });
};

/**
 * Keyed by the number of the to-do type. The title is a language key, while text is a function
 * that takes the to-do's id.
 */
export const todoTypes = {
  66065: { title: "hr_pe.q360.Process", text: makeTodoTextGetter(todoTextKeys.feedback360) },
  66064: { title: "hr_pe.qdpt.Process", text: makeTodoTextGetter(todoTextKeys.department) },
  66066: { title: "hr_pe.eprd.Employee PE", text: makeTodoTextGetter(todoTextKeys.employee) },
};

export const messageTextGetters = {
  "PE/Emp/Diz": (id: string) => {
    // If there is no message manager or no such message, the sentence is still returned, with an
    // empty name.
    const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
    const evaluationName = message?.cfgArgs.ReadString("", "Name") ?? "";
    return lpk("hr_pe.mob.I just replied to you in discussion forums of {NAME}", { NAME: evaluationName });
  },
};
