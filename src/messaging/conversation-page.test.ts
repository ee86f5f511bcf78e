// @vitest-environment jsdom
import { afterEach, expect, it, vi } from "vitest";
import { createApp } from "vue";
import { manager, startMessagingClient } from "../../server/for-tests/in-process-messages.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import TalkPage from "./ConversationPage.vue";

vi.mock("../ui/sound.ts", () => ({ PlaySound() {} }));
// jsdom has no ResizeObserver, so mounting a component that creates one would throw without this
// stub.
vi.stubGlobal(
  "ResizeObserver",
  class {
    observe() {}
    disconnect() {}
  },
);
// The phone is shared state of the module, so one left over from a test would change what the next
// test renders.
afterEach(() => setPhone(null));

it("records only in the phone app, for at most a minute", async () => {
  const { panel } = await startMessagingClient();
  await panel.OnSessionConJItemClick(manager);
  // Mounts a new page on each call, so that the second call renders with the phone that was set
  // after the first.
  const show = (): HTMLButtonElement | null => {
    const page = document.createElement("div");
    createApp(TalkPage, { panel }).mount(page);
    return page.querySelector(".talk-bar > button:has(.icon-microphone)");
  };
  expect(show()).toBeNull();
  const record = vi.fn(async () => null);
  setPhone({ record } as Partial<Phone> as Phone);
  show()!.click();
  await vi.waitFor(() => expect(record).toHaveBeenCalledWith(60, expect.any(Function)));
});

it("an input event during the page's leave transition causes no error", async () => {
  const { panel } = await startMessagingClient();
  await panel.OnSessionConJItemClick(manager);
  const app = createApp(TalkPage, { panel });
  const failed = vi.fn();
  app.config.errorHandler = failed;
  const page = document.createElement("div");
  app.mount(page);
  // Fetched before unmounting, which empties the page. The detached element can still receive
  // events through this reference.
  const field = page.querySelector(".message-field")!;
  app.unmount();
  field.innerHTML = "late";
  field.dispatchEvent(new Event("input"));
  // Checks both results together: no error reached the handler, and the late text wasn't stored as
  // typed input.
  expect([failed.mock.calls, panel.activeConversation.state.typedMarkup]).toEqual([[], ""]);
});
