/**
 * Sends request bodies that contain files. The phone's plugins accept them only as base64 text, or as a file on the
 * disk.
 */
import { CapacitorHttp, type HttpOptions, type HttpResponse } from "@capacitor/core";
import { FileTransfer } from "@capacitor/file-transfer";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { makeToken } from "../core/text.ts";
import { rememberTemporaryFile, removeFile } from "./downloads.ts";
import { toBase64 } from "./native.ts";

const escapeName = (name: string): string => name.replace(/["\r\n]/g, encodeURIComponent);

/** Returns the same bytes as a browser sends. Doesn't read the files, because they may be larger than the memory. */
function encodeBody(body: Blob | FormData): Blob {
  if (body instanceof Blob) return body;
  const boundary = `----${makeToken()}`;
  const parts: BlobPart[] = [];
  for (const [name, value] of body) {
    parts.push(`--${boundary}\r\nContent-Disposition: form-data; name="${escapeName(name)}"`);
    if (typeof value !== "string") {
      const type = value.type || "application/octet-stream";
      parts.push(`; filename="${escapeName(value.name)}"\r\nContent-Type: ${type}`);
    }
    parts.push("\r\n\r\n", value, "\r\n");
  }
  return new Blob([...parts, `--${boundary}--\r\n`], { type: `multipart/form-data; boundary=${boundary}` });
}

/** Number of bytes that are written to the disk at a time. */
const sliceBytes = 1_500_000;
/** Largest body in bytes that is sent as text. For this, the page needs about three times as much memory. */
const maxInMemoryBytes = 4 * sliceBytes;

/** Returns the path of the new file. */
async function writeToDisk(content: Blob): Promise<string> {
  const token = makeToken();
  const { uri: path } = await Filesystem.getUri({ path: `uploads/${token}`, directory: Directory.Cache });
  // if the app ends before the upload, `removeOldTemporaryFiles` deletes the file
  void rememberTemporaryFile(token, path);
  try {
    for (let start = 0; start < content.size; start += sliceBytes) {
      const data = await toBase64(content.slice(start, start + sliceBytes));
      if (start === 0) await Filesystem.writeFile({ path, data, recursive: true });
      else await Filesystem.appendFile({ path, data });
    }
  } catch (error) {
    void removeFile(path);
    throw error;
  }
  return path;
}

interface FailedTransfer {
  httpStatus?: number;
  headers?: Record<string, string>;
  body?: string;
}

async function sendFromDisk(path: string, options: HttpOptions): Promise<HttpResponse> {
  const { url } = options;
  try {
    const { responseCode, response, headers = {} } = await FileTransfer.uploadFile({ ...options, path });
    return { url, status: Number(responseCode), headers, data: response };
  } catch (error) {
    // the plugin rejects also when the server has responded with an error
    const failedTransfer = error as FailedTransfer & { data?: FailedTransfer };
    const { httpStatus, headers = {}, body } = failedTransfer.data ?? failedTransfer;
    if (!httpStatus) throw error;
    return { url, status: httpStatus, headers, data: body };
  } finally {
    void removeFile(path);
  }
}

/**
 * Prepares the body of a request, and returns a function that sends the request. Rejects if the body can't be read, or
 * if the phone is too full to copy it.
 */
export async function prepareUpload(body: Blob | FormData): Promise<(options: HttpOptions) => Promise<HttpResponse>> {
  const encodedBody = encodeBody(body);
  const addContentType = (options: HttpOptions): HttpOptions => ({
    ...options,
    headers: { ...options.headers, "Content-Type": encodedBody.type || "application/octet-stream" },
  });
  if (encodedBody.size > maxInMemoryBytes) {
    const bodyFilePath = await writeToDisk(encodedBody);
    return (options) => sendFromDisk(bodyFilePath, addContentType(options));
  }
  const data = await toBase64(encodedBody);
  return (options) => CapacitorHttp.request({ ...addContentType(options), data, dataType: "file" });
}
