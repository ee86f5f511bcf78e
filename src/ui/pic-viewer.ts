/** Pictures on the whole screen: swipe, pinch, double tap to zoom, tap to close. */
import { addAliases } from "../core/aliases.ts";
import { layers } from "./layers.ts";

export interface Picture {
  src: string;
}

interface ShowPictureOptions {
  gitems?: Picture[];
  nActiveIndex?: number;
  bShowDot?: boolean;
  fnShowCb?: () => void;
  fnCloseCb?: () => void;
}

type ViewerListener = (viewer: CPicViewer) => void;

export class CPicViewer {
  /**
   * Already true while the gallery's code loads, so that `Close` can stop an opening that isn't
   * finished.
   */
  isPictureOpen = false;
  readonly listenersByEvent: Record<string, ViewerListener[]> = { change: [], close: [] };
  /**
   * Called at the next close and then dropped, whereas `listenersByEvent` keeps its listeners.
   */
  nextCloseListeners: ViewerListener[] = [];
  private gallery: { close(): void } | null = null;
  private readonly viewerElement = document.createElement("div");
  /**
   * Does nothing until `ShowPic` has opened a layer, so that `Close` can be called before.
   */
  private removeLayer = (): boolean => false;
  private fnCloseCb: (() => void) | undefined;

  async ShowPic({
    gitems = [],
    nActiveIndex = 0,
    bShowDot = true,
    fnShowCb,
    fnCloseCb,
  }: ShowPictureOptions): Promise<void> {
    this.fnCloseCb = fnCloseCb;
    this.isPictureOpen = gitems.length > 0;
    // Without pictures, nothing opens and neither callback runs.
    if (!this.isPictureOpen) return;
    document.body.append(this.viewerElement);
    const [close, element] = [() => this.Close(), () => this.viewerElement];
    // Opened before the gallery's code is loaded, so that the layer can be closed during the wait.
    this.removeLayer = layers.open({ kind: "sheet", name: "ShowPic", close, element });
    const markAsHidden = () => {
      this.isPictureOpen = false;
      this.removeLayer();
    };
    // If loading fails, the layer is removed and the state reset before the caller gets the error;
    // otherwise `IsShow` would stay true and block later pictures.
    const galleryModule = await import("./gallery.ts").catch((error) => {
      markAsHidden();
      throw error;
    });
    // `Close` may have run during the import.
    if (!this.isPictureOpen) return;
    this.gallery = galleryModule.showImagePreview({
      images: gitems.map(({ src }) => src),
      startPosition: nActiveIndex,
      showIndex: false,
      showIndicators: bShowDot && gitems.length > 1,
      teleport: this.viewerElement,
      onClose: () => {
        markAsHidden();
        fnCloseCb?.();
      },
    });
    fnShowCb?.();
  }

  IsShow = (): boolean => this.isPictureOpen;

  Close(): void {
    // Read first, because the field is cleared below and a listener may open new pictures with
    // another callback.
    const { fnCloseCb, gallery } = this;
    this.isPictureOpen = false;
    this.gallery = null;
    this.removeLayer();
    gallery?.close();
    // `splice` empties the list before the first call, so a listener that registers again waits
    // for the next close.
    for (const listener of this.nextCloseListeners.splice(0)) listener(this);
    fnCloseCb?.();
    this.FireEvent("close");
  }

  on(name: string, listener: ViewerListener): this {
    // A new array, so that a listener added while an event fires is first called at the next one.
    this.listenersByEvent[name] = [...(this.listenersByEvent[name] ?? []), listener];
    return this;
  }

  FireEvent(name: string): void {
    for (const listener of this.listenersByEvent[name] ?? []) listener(this);
  }

  RegistDoOnceOnClose(listener?: ViewerListener): void {
    if (listener) this.nextCloseListeners.push(listener);
  }
}

addAliases(CPicViewer, {
  iEvents: "listenersByEvent",
  giDoOnceOnClose: "nextCloseListeners",
  bIsShow: "isPictureOpen",
});

let viewer: CPicViewer | undefined;
export function getPicViewer(): CPicViewer {
  viewer ??= new CPicViewer();
  return viewer;
}

export function ShowPic(
  src: string,
  options: ShowPictureOptions & { fnPicShowCb?: () => void; fnPicHideCb?: () => void } = {},
): void {
  // While pictures are open, further calls are ignored, including their callbacks.
  if (getPicViewer().IsShow()) return;
  const { gitems = [{ src }], fnPicShowCb, fnPicHideCb, ...rest } = options;
  // Opens after the current event has been handled. `src` counts only if `gitems` isn't given.
  setTimeout(() => void getPicViewer().ShowPic({ ...rest, gitems, fnShowCb: fnPicShowCb, fnCloseCb: fnPicHideCb }));
}
