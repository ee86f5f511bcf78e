/*
 * Checks both ways a location request can end without a position permission: an answer of "denied"
 * gives false and one alert, whereas a rejected request counts as granted.
 */
import { Geolocation } from "@capacitor/geolocation";
import { expect, it, vi } from "vitest";
import { pageUi } from "../app/page-ui.ts";
import { requestPermission } from "./permissions.ts";

// Without the plugin, the location request would return true before asking.
vi.mock("./native.ts", () => ({ hasPlugin: () => true }));
vi.mock("@capacitor/geolocation", () => ({ Geolocation: { requestPermissions: vi.fn() } }));

it("a refused permission shows an alert; location services that are turned off don't", async () => {
  const alert = vi.spyOn(pageUi, "alert").mockReturnValue();
  const requestPermissions = vi.mocked(Geolocation.requestPermissions);
  requestPermissions.mockResolvedValueOnce({ location: "denied", coarseLocation: "denied" });
  expect(await requestPermission("ACCESS_FINE_LOCATION")).toBe(false);
  expect(alert.mock.calls).toEqual([["permission is not turned on"]]);
  requestPermissions.mockRejectedValueOnce(new Error("Location services are not enabled."));
  expect(await requestPermission("ACCESS_FINE_LOCATION")).toBe(true);
  // The spy isn't reset, so this one call is the refusal's.
  expect(alert).toHaveBeenCalledOnce();
});
