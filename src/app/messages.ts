/** The message bus: how business modules register with the shell, in whatever order they load. */
import { CApiNexus, type Processor } from "../core/api-nexus.ts";
import { hooks } from "./hook-registry.ts";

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

  constructor() {
    // the desktop client's registrations are only kept
    const keep = (name: string, store: (options: Record<string, unknown>) => void) =>
      this.RegisterProcessor(name, ({ options }: Message) => {
        if (options?.bInnerExt) store(options);
      });
    keep(BASE_MSGDISP.DESKTOP_BEFORESHORTCUTLOADED, ({ iconInfo, fnIconClick }) => {
      hooks.AddBModDesktopShortcutItems(iconInfo as { m_stId: string });
      if (fnIconClick) hooks.AddDeskTopShortcutClick(fnIconClick as () => void);
    });
    keep(BASE_MSGDISP.STARTMENU_BEFORELOADED, ({ mixMenuItem }) => hooks.AddBModStartMenuItem(mixMenuItem));
    keep(BASE_MSGDISP.STARTMENUGENERAL_BEFORELOADED, ({ mixMenuItem }) => {
      hooks.GetBModSelfMgrCb(BASE_MSGDISP.STARTMENUGENERAL_BEFORELOADED).push(...[mixMenuItem].flat());
    });
    keep(BASE_MSGDISP.PANELHIDEQuery, ({ fnCb }) => hooks.AddHideQueryCbs(fnCb as () => boolean));
    keep(BASE_MSGDISP.GETDIRTY, ({ fnCb }) => hooks.AddGetDirtyCbs(fnCb as () => boolean));
  }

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
