/** Pictures and videos from the library or the camera. */
import { Camera, CameraDirection, CameraErrorCode, MediaTypeSelection } from "@capacitor/camera";
import type { Phone } from "../app/phone.ts";

const cancelErrorCodes: string[] = [CameraErrorCode.TakePhotoCancelled, CameraErrorCode.ChooseMediaCancelled];

/**
 * Returns at most one item. The direction matters only for the camera: 1 is the front one, any
 * other number the rear one.
 */
async function chooseMedia(source: "library" | "camera", direction: number) {
  if (source === "library") {
    return (await Camera.chooseFromGallery({ mediaType: MediaTypeSelection.All, limit: 1 })).results[0];
  }
  const cameraDirection = direction === 1 ? CameraDirection.Front : CameraDirection.Rear;
  return Camera.takePhoto({ cameraDirection, quality: 85, correctOrientation: true });
}

/**
 * Resolves to null if the user cancels; other errors of the plugin reach the caller.
 */
export const pickPhotoOrVideo: Phone["pickPhotoOrVideo"] = async (source, direction) => {
  const chosenMedia = await chooseMedia(source, direction).catch((error) => {
    if (cancelErrorCodes.includes(error?.code)) return undefined;
    throw error;
  });
  // Covers a cancelled choice, an empty result list and an item without a path that can be
  // fetched.
  if (!chosenMedia?.webPath) return null;
  const content = await (await fetch(chosenMedia.webPath)).blob();
  // The format given by the plugin comes first, then the second half of the type: "image/png"
  // gives "png". An empty type has no second half, so "jpg" is used.
  const extension = chosenMedia.metadata?.format ?? content.type.split("/")[1] ?? "jpg";
  return new File([content], `${Date.now()}.${extension}`, { type: content.type });
};
