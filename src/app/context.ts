/** Shared state of the main page, and hooks for business modules. */
import type { CTaskQueue } from "../core/task-queue.ts";

function sharedValue<T>(first: T): [get: () => T, set: (next: T) => void] {
  let value = first;
  const set = (next: T) => {
    value = next;
  };
  return [() => value, set];
}

export const [GetTitle, SetTitle] = sharedValue("");
export const [GetUseTheme, SetUseTheme] = sharedValue("");
export const [GetExtLocale, SetExtLocale] = sharedValue("");

const flags = new Map<string, unknown>();
/** Named flags; "bAddWorkFlow" is set while a new request is being edited. */
export const SetAddFlag = ({ name, value }: { name: string; value: unknown }): void => {
  flags.set(name, value);
};
export const GetAddFlag = (name: string): unknown => flags.get(name);

// ---- positions ----

export interface GeoLocation {
  fLongitude: number | null;
  fAatitude: number | null;
  fAccuracy: number | false;
}

export const geo = {
  last: { fLongitude: null, fAatitude: null, fAccuracy: false } as GeoLocation,
  tracking: false,
  maxCount: 5,
  recent: [] as GeoLocation[],
};

/** Key and name of the user's setting for position tracking. */
export const GetEnableGeoPosTrackingKey = (): string => "CUST";
export const GetEnableGeoPosTrackingName = (): string => "GeoPos Tracking";
export const SetEnableGeoPosTracking = (on: boolean): void => {
  geo.tracking = on;
};
export const IsEnableGeoPosTracking = (): boolean => geo.tracking;
export const GetDefaultLocationWaitTime = (): number => (geo.tracking ? 5 : 30);
export const GetDefaultMaxLocationCount = (): number => (geo.tracking ? 300 : 1);

export function AddGeoLocation(position?: GeoLocation | null): void {
  if (!position) return;
  geo.recent.push(position);
  geo.recent.splice(0, geo.recent.length - geo.maxCount);
}
export const GetAllGeoLocation = (): GeoLocation[] => geo.recent;

// ---- hooks of business modules ----

/** `right` is the key of the right that the user needs to see the item. */
export type MainListItem = [id: string, title: string, icon: string, order: number, iconClasses: string, right: string];

type Hook<A> = (argument: A) => unknown;

function hookList<A>(): [add: (hook?: Hook<A> | null) => void, all: () => Hook<A>[]] {
  const hooks: Hook<A>[] = [];
  return [(hook) => void (hook && hooks.push(hook)), () => hooks];
}

export const [RegistInitMainViewCb, GetInitMainViewCb] = hookList<{ ggstMainListData: MainListItem[] }>();
export const [RegistViewportReadyCb, GetViewportReadyCb] = hookList<CTaskQueue>();
export const [RegistMainNavListClickCb, GetMainNavListClickCb] = hookList<string>();

const installed = new Map<string, string>();
export const SetInstallBModName = (name: string, value: string): void => {
  installed.set(name, value);
};
export const GetInstallBModName = (name: string): string | undefined => installed.get(name);
