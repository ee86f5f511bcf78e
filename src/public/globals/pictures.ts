/** Functions that resize, rotate, move and scale pictures on third-party pages. */

/** Reduces a size so that it fits, and keeps its proportions. */
export function fitSize(width: number, height: number, maxWidth: number, maxHeight: number): [number, number] {
  const shrinkFactor = Math.max(1, width / maxWidth, height / maxHeight);
  return [width / shrinkFactor, height / shrinkFactor];
}

export function LoadImage(address: string, fn: (picture: HTMLImageElement) => void, scope?: unknown): void {
  if (address === "") return;
  const picture = new Image();
  picture.onload = () => fn.call(scope, picture);
  picture.src = address;
}

/** Shrinks a picture until it fits the screen, or the given size. */
export function AdjustImgSize(options: {
  domImg: HTMLImageElement;
  nMaxWidth?: number;
  nMaxHeight?: number;
  bCustCenter?: boolean;
  fnCb?: (done: { domImg: HTMLImageElement }) => void;
}): void {
  const { clientWidth, clientHeight } = document.body;
  const { domImg, nMaxWidth = clientWidth, nMaxHeight = clientHeight, bCustCenter, fnCb } = options;
  LoadImage(domImg.src, ({ naturalWidth, naturalHeight }) => {
    const [width, height] = fitSize(naturalWidth, naturalHeight, nMaxWidth, nMaxHeight);
    Object.assign(domImg.style, { width: `${width}px`, height: `${height}px` });
    if (bCustCenter) {
      const [left, top] = [(clientWidth - width) / 2, (clientHeight - height) / 2];
      Object.assign(domImg.style, { position: "absolute", left: `${left}px`, top: `${top}px` });
    }
    fnCb?.({ domImg });
  });
}

/** Returns the number of quarter turns to the right. */
export const GetImgRotateStatus = (picture: HTMLElement): number => Number(picture.dataset.turns ?? 0);

function setQuarterTurns(picture: HTMLElement, turns: number): void {
  picture.dataset.turns = String(turns);
  picture.style.transform = turns ? `rotate(${turns * 90}deg)` : "";
}

/** Turns a picture by a quarter, to the right unless `bLeft` is set. */
export const ImgRotate = (picture: HTMLElement, bLeft = false): void =>
  setQuarterTurns(picture, (GetImgRotateStatus(picture) + (bLeft ? 3 : 1)) % 4);

export const ClearImgRotate = (picture: HTMLElement): void => setQuarterTurns(picture, 0);

/** Lets the user move a picture with one finger, scale it with two, and hide it with a tap. */
export function RegistZoomImg(picture: HTMLElement): void {
  const fingerEvents = new Map<number, PointerEvent>();
  const measureFingerDistance = ([a, b] = [...fingerEvents.values()]) =>
    a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0;
  let [x, y, scale, movedBy] = [0, 0, 1, 0];
  picture.style.touchAction = "none";
  picture.addEventListener("pointerdown", (event) => {
    if (fingerEvents.size === 0) movedBy = 0;
    fingerEvents.set(event.pointerId, event);
  });
  picture.addEventListener("pointermove", (event) => {
    const lastEvent = fingerEvents.get(event.pointerId);
    if (!lastEvent) return;
    const previousDistance = measureFingerDistance();
    fingerEvents.set(event.pointerId, event);
    const [right, down] = [event.x - lastEvent.x, event.y - lastEvent.y];
    movedBy += Math.hypot(right, down);
    if (previousDistance > 0) scale *= measureFingerDistance() / previousDistance;
    else [x, y] = [x + right, y + down];
    // `translate` and `scale`, because `transform` has the rotation
    Object.assign(picture.style, { translate: `${x}px ${y}px`, scale: String(scale) });
  });
  const onFingerUp = (event: PointerEvent): void => {
    const isLastFinger = fingerEvents.delete(event.pointerId) && fingerEvents.size === 0;
    // a finger that has hardly moved is still a tap
    if (isLastFinger && movedBy < 8 && event.type === "pointerup") picture.style.display = "none";
  };
  for (const type of ["pointerup", "pointercancel", "pointerleave"] as const)
    picture.addEventListener(type, onFingerUp);
}

export function SetScaledBackground(url: string, element: HTMLElement = document.body): void {
  if (url === "") return;
  Object.assign(element.style, { backgroundImage: `url(${JSON.stringify(url)})`, backgroundSize: "100% 100%" });
}
