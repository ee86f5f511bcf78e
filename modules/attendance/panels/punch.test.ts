/*
 * Tests the way from the journal panel to an accepted or failed punch against an in-process
 * practice server, with a simulated phone and fake timers. The panel loads the punch site,
 * measures a position and creates a punch page, which then asks the server for the day and its
 * times. Tests steer this through the phone's position, the system time and the server's sets of
 * refused and lost calls, and read the results from the page state, the message boxes and the
 * recorded calls. The server, the phone and the list of notices are shared variables that are set
 * up again before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { InProcessServer } from "../../../server/for-tests/in-process.ts";
import { MovingPhone } from "../../../server/for-tests/moving-phone.ts";
import { samplePlaces } from "../../../server/routes/map.ts";
import { models } from "../../../src/app/models.ts";
import { viewport } from "../../../src/ui/viewport.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { attendanceModel } from "../managers.ts";
import { CHRAMModelMgr } from "../model-mgr.ts";
import { JournalPanel } from "./journal.ts";
import { VacationBalanceList } from "./vacations.ts";

const plant = samplePlaces[1]!;
let boxTexts: string[];
/**
 * Ids of the notifications that show at present: showing one adds its id, cancelling takes it out.
 */
const notices: string[] = [];
let server: InProcessServer;
let walk: MovingPhone;

beforeEach(async () => {
  ({ server, boxTexts } = await startPractice());
  // Fake timers start only after the practice setup has finished, and before the phone and any
  // panel exist.
  vi.useFakeTimers();
  notices.length = 0;
  walk = new MovingPhone({
    showNotification: ({ id }) => notices.push(id),
    cancelNotification: async (id) => void notices.splice(notices.indexOf(id), 1),
  });
  walk.moveTo(plant.longitude, plant.latitude);
});
afterEach(async () => {
  // wait until the position provider stops, 10 seconds after the last request
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
});

/**
 * The constructor starts loading the site without waiting for it, hence the wait here. The panel
 * must be the active one, or openPunchPage gives up after measuring the position.
 */
async function openPanel(): Promise<JournalPanel> {
  const panel = new JournalPanel();
  viewport.state.active = panel;
  await vi.waitFor(() => expect(panel.state.site).not.toBe(null));
  return panel;
}

it("the punch is offered only to people with the attendance type GPS, at sites with a punch range", async () => {
  const panel = await openPanel();
  expect(panel.state.site).toMatchObject({ nLongitude: plant.longitude, nPunchRange: 200, bCanTrack: false });
  const person = server.company.people.get(1)!;
  // Awaits the load itself, because `site` is null both before loading and when no punch is
  // offered; openPanel would wait in vain.
  const isOffered = async () => {
    const one = new JournalPanel();
    await one.loadPunchSite();
    return one.state.site !== null;
  };
  person.siteId = 3;
  expect(await isOffered()).toBe(false);
  // Back at the first site, so that only the attendance type, 3 instead of 4, can hide the button.
  person.siteId = 2;
  person.sections.WriteDWord("#user.hr.attendtype.", "Attendant Type", 3);
  expect(await isOffered()).toBe(false);
  server.refusedCalls.add("POST /KVB/LCore/User/Get");
  expect([await isOffered(), boxTexts]).toEqual([false, []]);
});

it.each([
  ["workday", "2024-03-01T10:30:00"],
  ["day off", "2024-03-02T10:30:00"],
])(
  "a punch on a %s shows in the day's times; a double tap sends one punch, and a refused punch shows an error",
  async (_, now) => {
    vi.setSystemTime(new Date(now));
    const panel = await openPanel();
    // The first call sets `isLocating` before it waits for anything, so the second returns at
    // once.
    await Promise.all([panel.openPunchPage(), panel.openPunchPage()]);
    const page = panel.state.punchPage!;
    await vi.waitFor(() => expect(page.state.workTimesText).toMatch(/^Today: From \d\d:\d\d To {2}- $/));
    // Creating the page has already sent a GpsPunch call that only asks for the day. It is dropped
    // here, so that the count below covers real punches.
    server.calls.length = 0;
    await Promise.all([page.punch(), page.punch()]);
    expect(server.calls.filter((call) => call.endsWith("GpsPunch")).length).toBe(1);
    expect(page.state.punchedAt).toMatch(/^\d\d:\d\d$/);
    expect(page.state.workTimesText).toContain(`To ${page.state.punchedAt}`);
    page.closePunchConfirmation();
    const punching = page.punch();
    // Stopping the page while the punch is in flight moves the confirmation to a message box, and
    // `punchedAt` stays empty.
    page.stopPageUpdates();
    await punching;
    expect([page.state.punchedAt, boxTexts.splice(0)]).toEqual(["", [expect.stringMatching(/^\d\d:\d\d$/)]]);
    server.refusedCalls.add("PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch");
    await page.punch();
    expect([page.state.punchedAt, boxTexts.splice(0)]).toEqual(["", ["Failed"]]);
    server.refusedCalls.clear();
    server.lostCalls.add("PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch");
    // Moves the clock to 10:32 or later. If the text then shows that minute, the server has
    // counted the punch whose response was lost, and the page has loaded the times again.
    await vi.advanceTimersByTimeAsync(120_000);
    await page.punch();
    expect([page.state.workTimesText, boxTexts]).toEqual([expect.stringMatching(/To 10:3[2-9]$/), ["Failed"]]);
  },
);

it("if the response to a punch in a night shift gets lost, the times of the shift's day are loaded again", async () => {
  vi.setSystemTime(new Date("2024-03-05T05:50:00"));
  const shiftDay = { isAccepted: true, stTime: "05:50", stDay: "2024-03-04" };
  // The first result answers the day query sent when the page is created, the second the punch
  // itself.
  vi.spyOn(attendanceModel().getSiteAttendanceSettingsMgr(), "GpsPunch")
    .mockResolvedValueOnce(shiftDay)
    .mockResolvedValueOnce({
      isAccepted: false,
      stTime: "",
      stDay: "",
      failure: { bOk: false, stErrId: "", stErrMsg: "" },
    });
  const loadDay = vi.spyOn(attendanceModel().getAttendanceDayMgr(), "loadAttendanceDayOfEmployee");
  const panel = await openPanel();
  await panel.openPunchPage();
  await panel.state.punchPage!.punch();
  // The failed punch names no day, so the page reuses the one it loaded before: March 4, although
  // the calendar says March 5.
  expect(loadDay.mock.calls.map(([{ stAttendantDay }]) => stAttendantDay)).toEqual(["2024-03-04", "2024-03-04"]);
});

it("a day that was loaded during work looks the same on the next day", async () => {
  vi.setSystemTime(new Date("2024-03-05T10:30:00"));
  const { days } = new JournalPanel();
  await days.load();
  vi.setSystemTime(new Date("2024-03-06T10:30:00"));
  // Rows hold texts made at loading time, so the later clock can't turn the missing end of work
  // into an absence.
  expect(days.rows[0]).toMatchObject({ date: "2024-03-05", stop: "", states: "", absent: "" });
});

it("a page that stays open overnight removes yesterday's times", async () => {
  vi.setSystemTime(new Date("2024-12-31T18:30:00"));
  const panel = await openPanel();
  await panel.openPunchPage();
  const page = panel.state.punchPage!;
  // Not awaited: the clock and position timers are set before the method first waits, for the map.
  void page.startPageUpdates("map");
  await page.punch();
  expect(page.state.workTimesText).toMatch(/To 18:3\d$/);
  vi.setSystemTime(new Date("2025-01-01T08:50:00"));
  // One clock tick is enough to notice the new date, clear the text and ask for the day again.
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(page.state.workTimesText).toMatch(/^Today: From \d\d:\d\d To {2}- $/));
  page.stopPageUpdates();
});

it("a position older than 5 minutes isn't used: no punch is sent until there is a new position", async () => {
  const panel = await openPanel();
  await panel.openPunchPage();
  const page = panel.state.punchPage!;
  void page.startPageUpdates("map");
  // a user who doesn't move stays in range
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  // Holds after 10 minutes only because the position is measured anew every second; the first one
  // would be too old by now.
  expect(page.state.isInRange).toBe(true);
  server.calls.length = 0;
  // the phone sleeps, and wakes up without a signal
  walk.moveTo(0, 0);
  // Jumps 6 minutes without running any timers, so the page still has its old position and
  // `isInRange` is still true. The punch has to check the age itself.
  vi.setSystemTime(Date.now() + 6 * 60_000);
  await page.punch();
  expect([page.state.isInRange, boxTexts, server.calls]).toEqual([false, [" Out of Range"], []]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(page.state.isInRange).toBe(false);
  walk.moveTo(plant.longitude, plant.latitude);
  await vi.advanceTimersByTimeAsync(2000);
  expect(page.state.isInRange).toBe(true);
  page.stopPageUpdates();
});

it("a tap on the notification opens the punch page, even if the tap has started the app", async () => {
  // Doesn't use openPanel, which would wait for the site; that wait is what
  // openPunchPageWhenLoaded has to do here.
  const panel = new JournalPanel();
  viewport.state.active = panel;
  await panel.openPunchPageWhenLoaded();
  expect(panel.state.punchPage?.state.isInRange).toBe(true);
});

it("the notification shows once while the user is in range, also when the page is closed and opened again", async () => {
  const panel = await openPanel();
  await panel.openPunchPage();
  expect(notices.length).toBe(1);
  panel.closePunchPage();
  await panel.openPunchPage();
  // Both pages get the same notification object from the panel, so the second page doesn't add a
  // notice.
  expect(notices.length).toBe(1);
  panel.closePunchPage();
  // 0.01 degrees of latitude are about 1.1 km, far beyond the range of 200 m.
  walk.moveTo(plant.longitude, plant.latitude + 0.01);
  await panel.openPunchPage();
  expect([notices, panel.state.punchPage?.state.isInRange]).toEqual([[], false]);
  await panel.state.punchPage?.punch();
  // The 3 calls are the day queries of the three pages opened; the punch out of range sends none.
  expect([boxTexts, server.calls.filter((call) => call.endsWith("GpsPunch")).length]).toEqual([[" Out of Range"], 3]);
});

it("an error shows if the phone finds no position; no page opens if the user has left the panel", async () => {
  const panel = await openPanel();
  // A phone that is never moved reports no position. The search is still running after 29 seconds
  // and has ended with an error by 31.
  new MovingPhone();
  const opening = panel.openPunchPage();
  await vi.advanceTimersByTimeAsync(29_000);
  expect([panel.state.isLocating, boxTexts]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(2000);
  await opening;
  expect([panel.state.isLocating, boxTexts.length]).toEqual([false, 1]);
  const next = new MovingPhone();
  const secondOpening = panel.openPunchPage();
  await vi.advanceTimersByTimeAsync(1000);
  // The user leaves before the position arrives, so the panel drops it without a page or a further
  // error.
  viewport.state.active = null;
  next.moveTo(plant.longitude, plant.latitude);
  await secondOpening;
  expect([panel.state.punchPage, boxTexts.length]).toEqual([null, 1]);
});

it("if vacations can't be loaded, the list doesn't appear as empty, and the next tap loads them again", async () => {
  const call = "POST /KVB/LCore/User/Get";
  const requestCount = () => server.calls.filter((one) => one === call).length;
  const vacations = new VacationBalanceList();
  // a new manager has no vacation types yet, so these are loaded first
  models().mdlHRAMMgr = new CHRAMModelMgr();
  // Fails each stage in turn: first the vacation types, then, with the types loaded, the user.
  // Each failure must show one more box and leave the list not ready, so that the next tap tries
  // again.
  for (const [index, refused] of ["GET /KVB/DAPI/HR/AM/BatchRetriveList", call].entries()) {
    server.refusedCalls.add(refused);
    vacations.loadBalancesOnce();
    await vi.waitFor(() => expect(boxTexts.length).toBe(index + 1));
    expect([vacations.balanceList.ready, vacations.balanceList.failed]).toEqual([
      false,
      { stErrId: "err.practice.refused" },
    ]);
    server.refusedCalls.clear();
  }
  const before = requestCount();
  vacations.loadBalancesOnce();
  await vi.waitFor(() =>
    expect(vacations.balanceList.rows.map(({ typeName }) => typeName)).toEqual(["年假", "婚假", "调休", "往年积假"]),
  );
  vacations.loadBalancesOnce();
  // One request for two taps: once the list has loaded, a further tap adds none.
  expect(requestCount()).toBe(before + 1);
});
