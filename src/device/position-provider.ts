/*
 * Passes the phone's positions to a callback once location access is granted, until the returned
 * function is called.
 */
import { Geolocation } from "@capacitor/geolocation";
import type { Phone } from "../app/phone.ts";
import { attempt } from "./native.ts";
import { requestLocationPermission } from "./permissions.ts";

export const watchPosition: Phone["watchPosition"] = async (onPosition) => {
  if (!(await requestLocationPermission())) throw new Error("permission is not turned on");
  const options = { enableHighAccuracy: true, maximumAge: 0, timeout: 30_000, minimumUpdateInterval: 500 };
  const id = await Geolocation.watchPosition(options, (position) => {
    // The plugin passes null along with an error; such calls are skipped.
    if (position) onPosition(position.coords);
  });
  return () => void attempt(() => Geolocation.clearWatch({ id }));
};
