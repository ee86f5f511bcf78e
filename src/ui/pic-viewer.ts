/** Pictures on the whole screen: swipe, pinch, double tap to zoom, tap to close. */
import { layers } from "./layers.ts";

export interface Picture {
  src: string;
}

interface ShowOptions {
  gitems?: Picture[];
  nActiveIndex?: number;
  bShowDot?: boolean;
  fnShowCb?: () => void;
  fnCloseCb?: () => void;
}

type Listener = (viewer: CPicViewer) => void;

export class CPicViewer {
  bIsShow = false;
  private readonly iEvents = new Map<string, Listener[]>();
  private giDoOnceOnClose: Listener[] = [];
  private gallery: { close(): void } | null = null;
  private readonly frame = document.createElement("div");
  private leave = (): boolean => false;
  private fnCloseCb: (() => void) | undefined;

  async ShowPic({ gitems = [], nActiveIndex = 0, bShowDot = true, fnShowCb, fnCloseCb }: ShowOptions): Promise<void> {
    this.fnCloseCb = fnCloseCb;
    this.bIsShow = gitems.length > 0;
    if (!this.bIsShow) return;
    document.body.append(this.frame);
    const [close, element] = [() => this.Close(), () => this.frame];
    this.leave = layers.open({ kind: "sheet", name: "ShowPic", close, element });
    const hide = () => {
      this.bIsShow = false;
      this.leave();
    };
    const gallery = await import("./gallery.ts").catch((error) => {
      hide();
      throw error;
    });
    if (!this.bIsShow) return;
    this.gallery = gallery.showImagePreview({
      images: gitems.map(({ src }) => src),
      startPosition: nActiveIndex,
      showIndex: false,
      showIndicators: bShowDot && gitems.length > 1,
      teleport: this.frame,
      onClose: () => {
        hide();
        fnCloseCb?.();
      },
    });
    fnShowCb?.();
  }

  IsShow = (): boolean => this.bIsShow;

  Close(): void {
    const { fnCloseCb, gallery } = this;
    this.bIsShow = false;
    this.gallery = null;
    this.leave();
    gallery?.close();
    for (const run of this.giDoOnceOnClose.splice(0)) run(this);
    fnCloseCb?.();
    this.FireEvent("close");
  }

  on(name: string, listener: Listener): this {
    this.iEvents.set(name, [...(this.iEvents.get(name) ?? []), listener]);
    return this;
  }

  FireEvent(name: string): void {
    for (const listener of this.iEvents.get(name) ?? []) listener(this);
  }

  RegistDoOnceOnClose(run?: Listener): void {
    if (run) this.giDoOnceOnClose.push(run);
  }
}

let viewer: CPicViewer | undefined;
export function picViewer(): CPicViewer {
  viewer ??= new CPicViewer();
  return viewer;
}

export function ShowPic(
  src: string,
  options: ShowOptions & { fnPicShowCb?: () => void; fnPicHideCb?: () => void } = {},
): void {
  if (picViewer().IsShow()) return;
  const { gitems = [{ src }], fnPicShowCb, fnPicHideCb, ...rest } = options;
  setTimeout(() => void picViewer().ShowPic({ ...rest, gitems, fnShowCb: fnPicShowCb, fnCloseCb: fnPicHideCb }));
}
