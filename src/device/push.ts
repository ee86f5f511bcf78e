/** Pushes of the phone makers: the token that names this phone, and what a tapped push asks for. */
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

/** What a page wants to know of its push channel. */
interface Events {
  token(token: string): void;
  /** The text that the server put into a push, when the user taps it. A tap waits for the first who listens. */
  payload?(text: string): void;
}

/** Huawei's channel hands the opening push over as a list in JSON, whose strings may hold raw line breaks. */
export function openedBy(push: string): string {
  if (!push.trimStart().startsWith("[")) return push;
  try {
    const [first] = JSON.parse(push.replace(/\r/g, "\\r").replace(/\n/g, "\\n"));
    return String(first?.Args ?? "");
  } catch {
    return "";
  }
}

/** The plugins of Huawei and Xiaomi come from others: a company adds one to its app. */
interface ChannelPlugin {
  getToken(): Promise<{ token: string }>;
  /** Plugins that don't tell it open the app, and that is all. */
  addListener(name: "tapped", tapped: (push: { payload: string }) => void): Promise<unknown>;
}

async function startApple({ token, payload }: Events): Promise<void> {
  if (payload) {
    await PushNotifications.addListener("pushNotificationActionPerformed", ({ notification }) => {
      if (typeof notification.data?.Args === "string") payload(notification.data.Args);
    });
  }
  // some answers are no tokens
  await PushNotifications.addListener("registration", ({ value }) => {
    if (!value.includes("{")) token(value);
  });
  if ((await PushNotifications.requestPermissions()).receive === "granted") await PushNotifications.register();
}

const startChannel = (name: string) => {
  let plugin: ChannelPlugin | undefined;
  return async ({ token, payload }: Events): Promise<void> => {
    plugin ??= registerPlugin<ChannelPlugin>(name);
    if (payload) void attempt(() => plugin?.addListener("tapped", (push) => payload(openedBy(push.payload))));
    token((await plugin.getToken()).token);
  };
};

const channels: Record<number, { plugin: string; start(events: Events): Promise<void> }> = {
  1: { plugin: "PushNotifications", start: startApple },
  2: { plugin: "PushKit", start: startChannel("PushKit") },
  3: { plugin: "XiaomiPush", start: startChannel("XiaomiPush") },
};

function treeOf(text: string): CConfig {
  const tree = new CConfig();
  try {
    tree.OpenIni(text);
  } catch {
    // whoever sent it
  }
  return tree;
}

export const ParseLocalPushToken = (stored: string): string => treeOf(stored).ReadString("", "token");

async function keepToken(stToken: string): Promise<void> {
  const tree = new CConfig();
  tree.WriteString("", "token", stToken);
  tree.WriteDWord("", "timestamp", Date.now());
  await writeLocal("PushToken", tree.SaveIni());
}

/** "im…" or "todo…", as the server names what it pushed. */
export const typeOfPush = (payload: string): string => treeOf(payload).ReadString("", "Type");

export async function startPush(o: {
  send?(device: PushDevice): unknown;
  tapped?(type: string): unknown;
}): Promise<void> {
  const nPlatform = GetPushPlatform();
  const channel = channels[nPlatform];
  if (!channel || !hasPlugin(channel.plugin)) return;
  const token = (stToken: string): void => {
    if (stToken.length < 6) return;
    void keepToken(stToken);
    void attempt(() => o.send?.({ nPlatform, stToken }));
  };
  const { tapped } = o;
  await attempt(() => channel.start({ token, payload: tapped && ((text) => tapped(typeOfPush(text))) }));
}

export const pushDevice = async (): Promise<PushDevice> => ({
  nPlatform: GetPushPlatform(),
  stToken: ParseLocalPushToken((await attempt(() => readLocal("PushToken"))) ?? ""),
});
