/** Push notifications of Apple, Huawei and Xiaomi. */
import { registerPlugin } from "@capacitor/core";
import { PushNotifications } from "@capacitor/push-notifications";
import type { PushDevice } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, hasPlugin, isIos } from "./native.ts";

/** 1 Apple, 2 Huawei, 3 Xiaomi; 0 without a push channel. */
export function GetPushPlatform(userAgent = navigator.userAgent, isApple = isIos()): number {
  if (/MI.*Build/.test(userAgent)) return 3;
  if (userAgent.includes("HUAWEI")) return 2;
  return isApple ? 1 : 0;
}

interface PushListeners {
  /** Called with the token by which the server reaches this phone. */
  onToken(token: string): void;
  /**
   * Called with the server's text when the user taps a push. If a tap has started the app, only the first listener gets
   * it.
   */
  onTap?(text: string): void;
}

/** Huawei wraps the text in a JSON list, whose strings may contain raw line breaks. */
export function readPayload(push: string): string {
  if (!push.trimStart().startsWith("[")) return push;
  try {
    const [first] = JSON.parse(push.replace(/\r/g, "\\r").replace(/\n/g, "\\n"));
    return String(first?.Args ?? "");
  } catch {
    return "";
  }
}

/** Plugin for Huawei or Xiaomi, which a company may add to its app. */
interface PushServicePlugin {
  getToken(): Promise<{ token: string }>;
  /** A plugin without this event is allowed: a tap then only opens the app. */
  addListener(name: "tapped", tapped: (push: { payload: string }) => void): Promise<unknown>;
}

async function startApplePush({ onToken, onTap }: PushListeners): Promise<void> {
  if (onTap) {
    await PushNotifications.addListener("pushNotificationActionPerformed", ({ notification }) => {
      if (typeof notification.data?.Args === "string") onTap(notification.data.Args);
    });
  }
  // some values are JSON messages instead of tokens
  await PushNotifications.addListener("registration", ({ value }) => {
    if (!value.includes("{")) onToken(value);
  });
  if ((await PushNotifications.requestPermissions()).receive === "granted") await PushNotifications.register();
}

const makePushServiceStarter = (name: string) => {
  let pushPlugin: PushServicePlugin | undefined;
  return async ({ onToken, onTap }: PushListeners): Promise<void> => {
    pushPlugin ??= registerPlugin<PushServicePlugin>(name);
    if (onTap) void attempt(() => pushPlugin?.addListener("tapped", (push) => onTap(readPayload(push.payload))));
    onToken((await pushPlugin.getToken()).token);
  };
};

const pushServiceByPlatform: Record<number, { plugin: string; start(events: PushListeners): Promise<void> }> = {
  1: { plugin: "PushNotifications", start: startApplePush },
  2: { plugin: "PushKit", start: makePushServiceStarter("PushKit") },
  3: { plugin: "XiaomiPush", start: makePushServiceStarter("XiaomiPush") },
};

function parseTree(text: string): CConfig {
  const tree = new CConfig();
  try {
    tree.fillFromIni(text);
  } catch {
    // ignore malformed push payloads
  }
  return tree;
}

export const ParseLocalPushToken = (stored: string): string => parseTree(stored).ReadString("", "token");

async function saveToken(stToken: string): Promise<void> {
  const tree = new CConfig();
  tree.WriteString("", "token", stToken);
  tree.WriteDWord("", "timestamp", Date.now());
  await writeLocal("PushToken", tree.toIni());
}

/** Returns the server's event type, for example "im.msg" or "todo.add". */
export const readEventType = (payload: string): string => parseTree(payload).ReadString("", "Type");

export async function startPush(options: {
  sendDevice?(device: PushDevice): unknown;
  onTap?(type: string): unknown;
}): Promise<void> {
  const nPlatform = GetPushPlatform();
  const pushService = pushServiceByPlatform[nPlatform];
  if (!pushService || !hasPlugin(pushService.plugin)) return;
  const saveAndSendToken = (stToken: string): void => {
    if (stToken.length < 6) return;
    void saveToken(stToken);
    void attempt(() => options.sendDevice?.({ nPlatform, stToken }));
  };
  const { onTap } = options;
  await attempt(() =>
    pushService.start({ onToken: saveAndSendToken, onTap: onTap && ((text) => onTap(readEventType(text))) }),
  );
}

export const getPushDevice = async (): Promise<PushDevice> => ({
  nPlatform: GetPushPlatform(),
  stToken: ParseLocalPushToken((await attempt(() => readLocal("PushToken"))) ?? ""),
});
