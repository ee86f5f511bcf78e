import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { practicePlaces } from "../../../server/areas/map.ts";
import type { InProcess } from "../../../server/for-tests/in-process.ts";
import { Walk } from "../../../server/for-tests/walk.ts";
import { models } from "../../../src/app/models.ts";
import { viewport } from "../../../src/ui/viewport.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { CHRAMModelMgr } from "../model-mgr.ts";
import { AmIFramePanel } from "./journal.ts";
import { OwnVacations } from "./vacations.ts";

const plant = practicePlaces[1]!;
let boxes: string[];
const notices: string[] = [];
let server: InProcess;
let walk: Walk;

beforeEach(async () => {
  ({ server, boxes } = await startPractice());
  vi.useFakeTimers();
  notices.length = 0;
  walk = new Walk({
    notify: ({ id }) => notices.push(id),
    cancelNotification: async (id) => void notices.splice(notices.indexOf(id), 1),
  });
  walk.to(plant.longitude, plant.latitude);
});
afterEach(async () => {
  // positioning runs on for a while
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
});

async function openPanel(): Promise<AmIFramePanel> {
  const panel = new AmIFramePanel();
  viewport.state.active = panel;
  await vi.waitFor(() => expect(panel.state.site).not.toBe(null));
  return panel;
}

it("only those whose type is the position punch at places with a range", async () => {
  const panel = await openPanel();
  expect(panel.state.site).toMatchObject({ nLongitude: plant.longitude, nPunchRange: 200, bCanTrack: false });
  const person = server.company.people.get(1)!;
  const isOffered = async () => {
    const one = new AmIFramePanel();
    await one.JudeCanPunchGps();
    return one.state.site !== null;
  };
  person.site = 3;
  expect(await isOffered()).toBe(false);
  person.site = 2;
  person.ext.WriteDWord("#user.hr.attendtype.", "Attendant Type", 3);
  expect(await isOffered()).toBe(false);
  server.refused.add("POST /KVB/LCore/User/Get");
  expect([await isOffered(), boxes]).toEqual([false, []]);
});

it.each([
  ["workday", "2024-03-01T10:30:00"],
  ["day off", "2024-03-02T10:30:00"],
])("a punch on a %s stands in the day at once; two taps make one, and a refused one is told", async (_, now) => {
  vi.setSystemTime(new Date(now));
  const panel = await openPanel();
  await Promise.all([panel.StartShowGpsHandler(), panel.StartShowGpsHandler()]);
  const page = panel.state.punch!;
  await vi.waitFor(() => expect(page.state.times).toMatch(/^Today: From \d\d:\d\d To {2}- $/));
  server.asked.length = 0;
  await Promise.all([page.punch(), page.punch()]);
  expect(server.asked.filter((call) => call.endsWith("GpsPunch")).length).toBe(1);
  expect(page.state.punchedAt).toMatch(/^\d\d:\d\d$/);
  expect(page.state.times).toContain(`To ${page.state.punchedAt}`);
  page.forgetPunch();
  const punching = page.punch();
  page.stop();
  await punching;
  expect([page.state.punchedAt, boxes.splice(0)]).toEqual(["", [expect.stringMatching(/^\d\d:\d\d$/)]]);
  server.refused.add("PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch");
  await page.punch();
  expect([page.state.punchedAt, boxes.splice(0)]).toEqual(["", ["Failed"]]);
  server.refused.clear();
  server.lost.add("PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch");
  await vi.advanceTimersByTimeAsync(120_000);
  await page.punch();
  expect([page.state.times, boxes]).toEqual([expect.stringMatching(/To 10:3[2-9]$/), ["Failed"]]);
});

it("a page that stays open over night forgets yesterday's times", async () => {
  vi.setSystemTime(new Date("2024-12-31T18:30:00"));
  const panel = await openPanel();
  await panel.StartShowGpsHandler();
  const page = panel.state.punch!;
  void page.start("map");
  await page.punch();
  expect(page.state.times).toMatch(/To 18:3\d$/);
  vi.setSystemTime(new Date("2025-01-01T08:50:00"));
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(page.state.times).toMatch(/^Today: From \d\d:\d\d To {2}- $/));
  page.stop();
});

it("who taps the notice finds the punch page, also when the tap has started the app", async () => {
  const panel = new AmIFramePanel();
  viewport.state.active = panel;
  await panel.openPunch();
  expect(panel.state.punch?.state.isInRange).toBe(true);
});

it("the notice comes once, and goes with the user, also when the page was closed in between", async () => {
  const panel = await openPanel();
  await panel.StartShowGpsHandler();
  expect(notices.length).toBe(1);
  panel.closePunch();
  await panel.StartShowGpsHandler();
  expect(notices.length).toBe(1);
  panel.closePunch();
  walk.to(plant.longitude, plant.latitude + 0.01);
  await panel.StartShowGpsHandler();
  expect([notices, panel.state.punch?.state.isInRange]).toEqual([[], false]);
  await panel.state.punch?.punch();
  expect([boxes, server.asked.filter((call) => call.endsWith("GpsPunch")).length]).toEqual([[" Out of Range"], 3]);
});

it("a first position that never comes is told; one that comes after the user has left is not", async () => {
  const panel = await openPanel();
  new Walk();
  const waiting = panel.StartShowGpsHandler();
  await vi.advanceTimersByTimeAsync(29_000);
  expect([panel.state.isLocating, boxes]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(2000);
  await waiting;
  expect([panel.state.isLocating, boxes.length]).toEqual([false, 1]);
  const next = new Walk();
  const late = panel.StartShowGpsHandler();
  await vi.advanceTimersByTimeAsync(1000);
  viewport.state.active = null;
  next.to(plant.longitude, plant.latitude);
  await late;
  expect([panel.state.punch, boxes.length]).toEqual([null, 1]);
});

it("own vacations that could not be loaded are no empty list, and are asked for again at the next tap", async () => {
  const call = "POST /KVB/LCore/User/Get";
  const asked = () => server.asked.filter((one) => one === call).length;
  const vacations = new OwnVacations();
  // nor are they when the start has missed their types
  models().mdlHRAMMgr = new CHRAMModelMgr();
  for (const [index, refused] of ["GET /KVB/DAPI/HR/AM/BatchRetriveList", call].entries()) {
    server.refused.add(refused);
    vacations.open();
    await vi.waitFor(() => expect(boxes.length).toBe(index + 1));
    expect([vacations.list.ready, vacations.list.failed]).toEqual([false, {}]);
    server.refused.clear();
  }
  const before = asked();
  vacations.open();
  await vi.waitFor(() =>
    expect(vacations.list.rows.map(({ typeName }) => typeName)).toEqual(["年假", "婚假", "调休", "往年积假"]),
  );
  vacations.open();
  expect(asked()).toBe(before + 1);
});
