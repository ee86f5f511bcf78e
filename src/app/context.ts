/** Shared state of the main page, and hooks for business modules. */
import type { CTaskQueue } from "../core/task-queue.ts";

function makeGetterAndSetter<T>(initialValue: T): [get: () => T, set: (newValue: T) => void] {
  let value = initialValue;
  const set = (newValue: T) => {
    value = newValue;
  };
  return [() => value, set];
}

export const [GetTitle, SetTitle] = makeGetterAndSetter("");
export const [GetUseTheme, SetUseTheme] = makeGetterAndSetter("");
export const [GetExtLocale, SetExtLocale] = makeGetterAndSetter("");

const valueByFlagName = new Map<string, unknown>();
/** Named flags; "bAddWorkFlow" is set while a new request is being edited. */
export const setFlag = ({ name, value }: { name: string; value: unknown }): void => {
  valueByFlagName.set(name, value);
};
export const GetAddFlag = (name: string): unknown => valueByFlagName.get(name);

// ---- positions ----

export interface GeoLocation {
  fLongitude: number | null;
  fAatitude: number | null;
  fAccuracy: number | false;
}

export const geoState = {
  lastPosition: { fLongitude: null, fAatitude: null, fAccuracy: false } as GeoLocation,
  isTracking: false,
  maxRecentCount: 5,
  recentPositions: [] as GeoLocation[],
};

/** Returns the section of the user's settings that contains the setting "GeoPos Tracking". */
export const getTrackingSettingSection = (): string => "CUST";
export const getTrackingSettingName = (): string => "GeoPos Tracking";
export const SetEnableGeoPosTracking = (isOn: boolean): void => {
  geoState.isTracking = isOn;
};
export const IsEnableGeoPosTracking = (): boolean => geoState.isTracking;
/** Returns the time between two positions, in minutes. */
export const GetDefaultLocationWaitTime = (): number => (geoState.isTracking ? 5 : 30);
export const GetDefaultMaxLocationCount = (): number => (geoState.isTracking ? 300 : 1);

export function AddGeoLocation(position?: GeoLocation | null): void {
  if (!position) return;
  geoState.recentPositions.push(position);
  geoState.recentPositions.splice(0, geoState.recentPositions.length - geoState.maxRecentCount);
}
export const GetAllGeoLocation = (): GeoLocation[] => geoState.recentPositions;

// ---- hooks of business modules ----

/** `right` is the key of the right that the user needs to see the item. */
export type MainListItem = [id: string, title: string, icon: string, order: number, iconClasses: string, right: string];

type Hook<A> = (argument: A) => unknown;

function makeHookList<A>(): [add: (hook?: Hook<A> | null) => void, all: () => Hook<A>[]] {
  const hooks: Hook<A>[] = [];
  return [(hook) => void (hook && hooks.push(hook)), () => hooks];
}

export const [RegistInitMainViewCb, GetInitMainViewCb] = makeHookList<{ ggstMainListData: MainListItem[] }>();
export const [RegistViewportReadyCb, GetViewportReadyCb] = makeHookList<CTaskQueue>();
export const [RegistMainNavListClickCb, GetMainNavListClickCb] = makeHookList<string>();

const installedModuleNameByKey = new Map<string, string>();
export const addInstalledModule = (key: string, moduleName: string): void => {
  installedModuleNameByKey.set(key, moduleName);
};
export const GetInstallBModName = (key: string): string | undefined => installedModuleNameByKey.get(key);
