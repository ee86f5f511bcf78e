/** Simulates the plugins of a phone, with their own files and cookies. The code of the client is the real one. */
import { appendFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { request as httpRequest } from "node:http";
import { basename, dirname, join } from "node:path";
import { getSamplePicture } from "../server/sample-picture.ts";

/** The options of all plugin calls. */
interface Options {
  /**
   * One type serves all methods. A field without a question mark is therefore present just in the
   * calls that use it.
   */
  url: string;
  method: string;
  headers?: Record<string, string>;
  data?: string;
  dataType?: string;
  responseType?: string;
  key: string;
  value: string;
  values: string[];
  prefixedKey: string;
  path: string;
  directory?: string;
  /** Without this option, `data` is base64. */
  encoding?: "utf8";
  from: string;
  to: string;
  toDirectory?: string;
  filePath: string;
  ids: number[];
  notifications: Notification[];
}
/**
 * Plugin name, then method name, then the function. A result may be a plain value or a promise, so
 * callers have to await it.
 */
type Plugins = Record<string, Record<string, (options: Options) => unknown>>;

export interface Fetched {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

/** Sends the phone's own requests. Their cookies are separate from those of the pages. */
export class NativeHttp {
  /**
   * One store for all hosts: every request carries all cookies, whatever its address.
   */
  readonly cookies = new Map<string, string>();
  /** Addresses of all requested files. */
  readonly loaded: string[] = [];
  /** Bodies of all requests. */
  readonly sent: string[] = [];
  isOffline = false;

  send(method: string, url: string, headers: Record<string, string> = {}, body?: Buffer): Promise<Fetched> {
    if (this.isOffline) return Promise.reject(new Error("No network"));
    // Calls of the server's interface have "/KVB/" in their address. What remains are files, which
    // lets a test check what an update has downloaded.
    if (!url.includes("/KVB/")) this.loaded.push(url);
    if (body) this.sent.push(body.toString());
    const cookie = [...this.cookies].map(([name, value]) => `${name}=${value}`).join("; ");
    return new Promise((resolve, reject) => {
      // A request without a body gets the length 0. The stored cookies come after the given
      // headers, so they replace a `Cookie` header among them.
      const all = { ...headers, ...(cookie ? { Cookie: cookie } : {}), "Content-Length": body?.length ?? 0 };
      const request = httpRequest(url, { method, headers: all }, (answer) => {
        const chunks: Buffer[] = [];
        answer.on("data", (chunk) => chunks.push(chunk));
        answer.on("error", reject);
        answer.on("end", () => {
          // Cookies are stored before the promise resolves, so a request that follows an awaited
          // one already sends them.
          for (const line of answer.headers["set-cookie"] ?? []) this.keep(line);
          // A header with several values becomes one string: two cookies `a=1` and `b=2` give
          // "a=1,b=2".
          const entries = Object.entries(answer.headers).map(([name, value]) => [name, String(value)]);
          resolve({ status: answer.statusCode!, headers: Object.fromEntries(entries), body: Buffer.concat(chunks) });
        });
      });
      request.on("error", reject);
      request.end(body);
    });
  }

  private keep(line: string): void {
    // "sid=abc; Path=/" gives the name "sid" and the value "abc". A line that doesn't match gives
    // two empty strings, and then the deletion below finds nothing.
    const [, name = "", value = ""] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
    // A server deletes a cookie with an empty value or with a maximum age of 0.
    if (value === "" || /max-age=0/i.test(line)) this.cookies.delete(name);
    else this.cookies.set(name, value);
  }
}

/**
 * - "full": writes fail, stored values stay.
 * - "nearly full": only short writes succeed.
 * - "fails": every call fails, every second time without an error object.
 * - "opens late": the database needs 5 seconds to open.
 */
export type Trouble = "fails" | "never answers" | "opens late" | "full" | "nearly full";

/**
 * Just the method name counts here, not the plugin. `run` is also used to delete rows, so that
 * fails on a full phone. `deleteFile` and `rmdir` aren't listed, so the app can still free space.
 */
const writes = /^(run|internal(Set|Remove)Item|writeFile|mkdir|downloadFile|(set|delete)Cookie)$/;
/**
 * The first of `values` is the key and doesn't count. A row with a value of 299 characters is
 * short, one with 300 isn't. A call with neither data nor values, such as `mkdir`, has the length
 * 0 and passes.
 */
const isShort = ({ data = "", values = [] }: Partial<Options>) => `${data}${values.slice(1)}`.length < 300;

/** Returns the response of a failing plugin, or null if the call should work. */
export async function troubleOf(
  { trouble, failures }: PhoneState,
  plugin: string,
  method: string,
  options: Partial<Options> | null,
): Promise<object | null> {
  const name = `${plugin}.${method}`;
  // An entry matches a whole plugin or one of its calls: "FileOpener" and "FileOpener.open" both
  // affect `open`.
  if (!trouble?.plugins.some((one) => one === plugin || one === name)) return null;
  const { how } = trouble;
  // This promise never settles, so whoever awaits it hangs.
  if (how === "never answers") return new Promise(() => {});
  // The timer passes null to `done`, which means that the call works after the delay. Calls other
  // than `open` get a delay of 0.
  if (how === "opens late") return new Promise((done) => setTimeout(done, method === "open" ? 5000 : 0, null));
  if (how !== "fails") {
    const isKept = !writes.test(method) || (how === "nearly full" && isShort(options ?? {}));
    return isKept ? null : { error: { message: "No space left on device" } };
  }
  // every second failure has no error object
  const error = failures.delete(name) ? null : { message: "Out of order" };
  // The first failure of a call finds no entry, returns an error object and adds the name. The
  // second removes the name and returns null as the error. The third is like the first. Each call
  // has its own rhythm, because the name includes the method.
  if (error) failures.add(name);
  // The result is an object even if `error` is null, so the caller can still tell a failure from a
  // call that should work.
  return { error };
}

export interface Notification {
  id: number;
  body: string;
  /**
   * `data` is the id of a person, as text. Tapping the notification opens the conversation with
   * that person.
   */
  extra?: { data?: string };
}

/** Everything that the phone keeps between two pages. */
export class PhoneState {
  readonly http = new NativeHttp();
  /**
   * Rows of the database by key. `secrets` does the same for the secure storage. A test can clear
   * one without touching the other.
   */
  readonly values = new Map<string, string>();
  readonly secrets = new Map<string, string>();
  notifications: Notification[] = [];
  /** The user has allowed notifications. */
  mayNotify = false;
  /** The only picture or film in the phone's gallery. */
  photo: Buffer = getSamplePicture();
  position: { longitude: number; latitude: number } | null = null;
  /** Failing plugins, or single calls such as "FileOpener.open". */
  trouble: { plugins: readonly string[]; how: Trouble } | null = null;
  /** Calls whose last failure had an error object. */
  readonly failures = new Set<string>();
  /** Addresses and files that the app has opened in other apps; "background" if it was sent there. */
  readonly handedOver: string[] = [];
  /** Folder of the client's files. */
  pages: string;
  /**
   * Root of the phone's folders. The `directory` of a call, such as DATA or CACHE, is a folder
   * directly below it.
   */
  readonly disk: string;

  constructor(pages: string, disk: string) {
    this.pages = pages;
    this.disk = disk;
  }
}

async function answerHttp({ http }: PhoneState, o: Options) {
  // Files arrive as base64 and are sent as bytes. Other data is sent as the text that it is.
  const body = o.data === undefined ? undefined : Buffer.from(o.data, o.dataType === "file" ? "base64" : "utf8");
  const { status, headers, body: answer } = await http.send(o.method, o.url, o.headers, body);
  const isJson = headers["content-type"]?.includes("application/json");
  // An empty JSON answer becomes an empty string, because `JSON.parse` would throw on it. Errors
  // and JSON are returned readable even if the caller has asked for a blob.
  const text = () => (isJson ? JSON.parse(answer.toString() || '""') : answer.toString());
  return {
    status,
    headers,
    url: o.url,
    data: o.responseType === "blob" && status < 400 && !isJson ? answer.toString("base64") : text(),
  };
}

function files(state: PhoneState): Plugins[string] {
  const at = ({ path, directory }: Pick<Options, "path" | "directory">) =>
    path.startsWith("file://") ? path.slice(7) : join(state.disk, directory ?? "", path);
  const infoOf = async (path: string) => {
    const { size, mtimeMs: mtime } = await stat(path);
    return { name: basename(path), size, mtime, type: "file", uri: `file://${path}` };
  };
  return {
    async writeFile(o) {
      // Creates missing parent folders on each write, whatever the caller asks for.
      await mkdir(dirname(at(o)), { recursive: true });
      await writeFile(at(o), Buffer.from(o.data ?? "", o.encoding ?? "base64"));
      return { uri: `file://${at(o)}` };
    },
    // Each piece is decoded by itself, so it must be complete base64.
    appendFile: (o) => appendFile(at(o), Buffer.from(o.data!, "base64")),
    readFile: async (o) => ({ data: (await readFile(at(o))).toString(o.encoding ?? "base64") }),
    stat: (o) => infoOf(at(o)),
    // Just computes the address. The file needn't exist.
    getUri: (o) => ({ uri: `file://${at(o)}` }),
    mkdir: (o) => mkdir(at(o), { recursive: true }),
    // Rejects if the file doesn't exist, because `rm` is called without `force`. The same holds
    // for `rmdir`.
    deleteFile: (o) => rm(at(o)),
    rmdir: (o) => rm(at(o), { recursive: true }),
    // Without a target directory the file stays in the directory that it comes from.
    rename: ({ from, to, directory, toDirectory = directory }) =>
      rename(at({ path: from, directory }), at({ path: to, directory: toDirectory })),
    readdir: async (o) => ({
      files: await Promise.all((await readdir(at(o))).map((name) => infoOf(join(at(o), name)))),
    }),
  };
}

/** `clip` is the content of each voice recording. */
export function pluginsOf(state: PhoneState, clip: Buffer): Plugins {
  // These members keep their identity, so they can be taken out once. `notifications`,
  // `mayNotify`, `photo` and `pages` can be replaced, and must be read through `state` at each
  // call.
  const { http, values, secrets, handedOver } = state;
  const yes = () => ({ value: true });
  const nothing = () => ({});
  return {
    CapacitorHttp: { request: (o) => answerHttp(state, o) },
    CapacitorCookies: {
      // Goes to the same store that `NativeHttp` reads, so the next native request sends the
      // cookie.
      setCookie: ({ key, value }) => void http.cookies.set(key, value),
      deleteCookie: ({ key }) => void http.cookies.delete(key),
    },
    CapacitorSQLite: {
      createConnection: nothing,
      open: nothing,
      execute: nothing,
      // The SQL text is ignored and the number of bound values decides: a key alone deletes the
      // row, a key with a value stores it. A statement that binds them in another order would need
      // a change here.
      run({ values: row }) {
        const [key, value] = row;
        if (value === undefined) values.delete(key!);
        else values.set(key!, value);
      },
      // Returns no row or one row, whose column is called `Value`.
      query({ values: row }) {
        const value = values.get(row[0]!);
        return { values: value === undefined ? [] : [{ Value: value }] };
      },
    },
    SecureStorage: {
      // A missing key gives null, not undefined.
      internalGetItem: ({ prefixedKey }) => ({ data: secrets.get(prefixedKey) ?? null }),
      internalSetItem: ({ prefixedKey, data }) => void secrets.set(prefixedKey, data!),
      internalRemoveItem: ({ prefixedKey }) => ({ success: secrets.delete(prefixedKey) }),
    },
    LocalNotifications: {
      areEnabled: () => ({ value: state.mayNotify }),
      // The permission is kept in the state, so it still holds after the app has been started
      // again.
      requestPermissions() {
        state.mayNotify = true;
        return { display: "granted" };
      },
      schedule: (o) => void state.notifications.push(...o.notifications),
      removeDeliveredNotificationsById({ ids }) {
        state.notifications = state.notifications.filter(({ id }) => !ids.includes(id));
      },
      removeAllDeliveredNotifications() {
        state.notifications = [];
      },
    },
    Geolocation: {
      requestPermissions: () => ({ location: "granted" }),
      watchPosition: nothing,
      clearWatch: nothing,
    },
    PushKit: { getToken: () => ({ token: "token-of-this-phone" }) },
    App: { minimizeApp: () => void handedOver.push("background") },
    Keyboard: { hide: nothing, show: nothing },
    ScreenOrientation: { lock: nothing, unlock: nothing },
    AppLauncher: { openUrl: ({ url }) => void handedOver.push(url) },
    Filesystem: files(state),
    FileTransfer: {
      async downloadFile({ url, path }) {
        const { status, body } = await http.send("GET", url);
        // Anything but 200 is an error, and nothing is written then. The status travels in `data`,
        // where the caller can read it.
        if (status !== 200) throw Object.assign(new Error(`status ${status}`), { data: { httpStatus: status } });
        // Unlike `writeFile` of the file plugin, this needs an existing folder.
        await writeFile(path.slice(7), body);
        return { path };
      },
      async uploadFile({ url, path, method, headers }) {
        const { status, ...answer } = await http.send(method, url, headers, await readFile(path.slice(7)));
        const body = answer.body.toString();
        // The error keeps the body and headers of the answer, so the client can still see what the
        // server said.
        if (status >= 300)
          throw Object.assign(new Error(body), { data: { httpStatus: status, body, headers: answer.headers } });
        return { responseCode: String(status), response: body, headers: answer.headers };
      },
    },
    Camera: {
      async chooseFromGallery() {
        const path = join(state.disk, "photo.png");
        await writeFile(path, state.photo);
        // The page can't open a path of the phone, so it gets an address with Capacitor's prefix
        // for local files.
        return { results: [{ webPath: `/_capacitor_file_${path}`, metadata: { format: "png" } }] };
      },
    },
    FileOpener: { open: ({ filePath }) => void handedOver.push(filePath) },
    VoiceRecorder: {
      hasAudioRecordingPermission: yes,
      requestAudioRecordingPermission: yes,
      startRecording: yes,
      async stopRecording() {
        // The name is fixed, so a new recording replaces the last one. Tests look for the clip at
        // this path.
        const path = join(state.disk, "CACHE/AudioRecords/clip.m4a");
        await mkdir(dirname(path), { recursive: true });
        await writeFile(path, clip);
        return { value: { uri: `file://${path}`, msDuration: 7000, mimeType: "audio/aac" } };
      },
    },
    WebView: {
      getServerBasePath: () => ({ path: state.pages }),
      // Switches the client to another folder. Tests recognize a finished update by the change of
      // `pages`.
      setServerBasePath({ path }) {
        state.pages = path;
      },
      setServerAssetPath() {
        // Returns to the folder "app" on the phone's disk, which holds the installed client.
        state.pages = join(state.disk, "app");
      },
      persistServerBasePath: nothing,
    },
  };
}
