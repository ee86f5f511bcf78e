/** What a user leaves on the phone, files and notifications, is theirs at their host: nobody else finds it. */
import { place } from "../app/address.ts";
import { removeFiles } from "./files.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt } from "./native.ts";
import { cancelAllNotifications, reader } from "./notifications.ts";

const ownerKey = "qx_files_of";

export async function removeBelongings(): Promise<void> {
  await Promise.all([removeFiles(), attempt(cancelAllNotifications)]);
  await attempt(() => writeLocal(ownerKey, ""));
}

/** However the last session ended: an app can be closed before it has cleared anything. */
export async function keepBelongingsOf(user: number): Promise<void> {
  const owner = `${user} ${place.serverBase}`;
  reader.now = owner;
  if ((await attempt(() => readLocal(ownerKey))) === owner) return;
  await removeBelongings();
  await attempt(() => writeLocal(ownerKey, owner));
}
