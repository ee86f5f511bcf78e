/** What the samples of these documents take for granted: each finds it by its name, as it finds what the doors offer. */
import type { Component } from "vue";
import { type Operation, PagedService, Service, SettingTable } from "#client";
import {
  defineFormModel,
  defineRequestType,
  fieldSet,
  lessons,
  number,
  type Panel,
  pagedPicker,
  readOnlyText,
  requestPicker,
  rowList,
  userField,
} from "#forms";
import { type CConfig, defineFullRecord, defineRecord, dword, ownId, sentIfNonZero, text } from "#records";
import type { Company } from "../server/company.ts";
import type { Routes } from "../server/routes.ts";

export { prepareForms, startPracticeClient } from "../server/for-tests/try-forms.ts";

/**
 * The declared names here exist for the type checker only; this module creates no value for them
 * at run time.
 */
export declare const module: { name: string; id: string; view: string };
export declare const [id, userId]: [number, number];
export declare const tree: CConfig;
export declare const cfgFormData: CConfig;
export declare const script: string;
export declare const row: { Hours: number };
export declare const MyVisits: Component;
export declare const VisitsView: Component;
export declare function show(hours: number): void;
export declare const messageText: (id: string) => string;
export declare const summaryOf: (type: number, cells?: string[]) => string;
export declare const createVisitRoutes: (company: Company) => Routes;

export declare class NoticePanel implements Panel {
  name: string;
  component: Component;
  hasUnread: boolean;
  LoadFirst(): Promise<unknown>;
  add(payload: string): void;
  showNotice(id: string): void;
}

export declare class CNoticeMgr extends Service {
  apiPath: string;
  RetriveList: Operation<[]>;
}

export class CPartVisit extends defineRecord({ id: ownId(), host: text("Host"), state: text("State") }) {}
export class CVisit extends CPartVisit {}
/**
 * The type arguments name the same two classes as rowClass and recordClass, so a change to one
 * pair has to be made in the other as well.
 */
export class CVisitMgr extends PagedService<CPartVisit, CVisit> {
  apiPath = "Visit";
  rowClass = CPartVisit;
  recordClass = CVisit;
  /**
   * Field initialisers run from top to bottom after the base constructor, so apiPath, rowClass and
   * recordClass are already set when defineListRequest is called. Moving this line up would change
   * that.
   */
  RetriveList = this.defineListRequest({ search: sentIfNonZero(text("Search")) });
}

/**
 * Both groups are spread into the one definition of CPartLesson. Their keys have to stay distinct,
 * because a later spread silently replaces an equal key.
 */
const lesson = { id: ownId(), status: dword("Status"), courseId: dword("Course") };
const people = { creatorId: dword("Creator"), registeredCount: dword("Registered") };
/**
 * The field below is marked declare so that it adds a type and no code. A plain class field could
 * be defined as undefined after the base constructor has run, and would then hide a value set
 * there. The same holds for venue in CLesson.
 */
export class CPartLesson extends defineRecord({ ...lesson, ...people }) {
  declare userIds: number[];
}
export const lessonFilters = { courseId: dword("Course"), search: text("Search") };
export class CLesson extends CPartLesson {
  declare venue: string;
}
/**
 * Here the short class CPartCourse derives from the full one, while for visits and lessons the
 * full class derives from the short one.
 */
export class CCourse extends defineFullRecord({ stName: text("Name") }) {}
export class CPartCourse extends CCourse {}

export declare const days: { GetHours: Operation<[id: number], number> };
/**
 * The members are typed with typeof because they hold the classes themselves, not instances of
 * them.
 */
export declare class CGradeMgr extends SettingTable<CPartCourse, CCourse> {
  apiPath: string;
  rowClass: typeof CPartCourse;
  recordClass: typeof CCourse;
}

export class CWftVisit extends defineFormModel({ "Visit Info": fieldSet("", { Host: userField("") }) }) {}
/**
 * The model is passed as a class, not as an instance, so CWftVisit has to be defined above this
 * line.
 */
export const visit = defineRequestType({ id: 70001, title: "", model: CWftVisit });

/** Of which the samples show single rules and events. */
export class SampleForm extends defineFormModel({
  "Visit Info": fieldSet("", {
    Precursor: requestPicker("", {}),
    Host: userField(""),
    "!Dpt": readOnlyText(""),
    Lesson: pagedPicker("", lessons),
    Place: readOnlyText(""),
    Guests: rowList({ Cost: number("double", ""), Share: number("double", "") }),
  }),
}) {}

/**
 * Merges two entries into the global interface ModuleModels instead of replacing it. This form is
 * allowed because the imports and exports make the file a module.
 */
declare global {
  interface ModuleModels {
    mdlNotices: CNoticeMgr;
    mdlVisits: CVisitMgr;
  }
}
