/** The message bus by which modules of others, and pages on a computer, register; what is posted waits until they come. */
import { CApiNexus, type Processor } from "../core/api-nexus.ts";

export const BASE_MSGDISP = {
  BASE: "Base",
  DESKTOP_BEFORESHORTCUTLOADED: "Desktop/BeforeShortcutLoaded",
  STARTMENU_BEFORELOADED: "StartMenu/BeforeLoaded",
  STARTMENUGENERAL_BEFORELOADED: "StartGeneralFunctionsMenu/BeforeLoaded",
  PANELHIDEQuery: "PanelHideQuery",
  GETDIRTY: "GetDirty",
} as const;

/** `options` or, for a few names, `iOption` carry the arguments of a registration. */
export interface Message {
  type: string;
  callback?: unknown;
  options?: Record<string, unknown>;
  iOption?: Record<string, unknown>;
}

/** Hands each message on to the processor of its full name. */
export class CAppCtl {
  readonly m_iApiProc = new CApiNexus();

  BaseMsgProcessor(message: Message): void {
    this.m_iApiProc.PostCall(message.type, message);
  }

  RegisterProcessor(name: string, fnProcessor: Processor): void {
    this.m_iApiProc.RegisterProcessor(name, fnProcessor);
  }
}

export const g_rootApiNexus = new CApiNexus();
export const appCtl = new CAppCtl();
g_rootApiNexus.RegisterProcessor(BASE_MSGDISP.BASE, appCtl.BaseMsgProcessor, appCtl);

export const post = (message: Message): boolean => g_rootApiNexus.PostCall(BASE_MSGDISP.BASE, message);
