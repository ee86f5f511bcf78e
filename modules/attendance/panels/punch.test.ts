import { afterEach, beforeEach, expect, it, vi } from "vitest";
import shellPack from "../../../lpk/en/main/shell.json";
import { practicePlaces } from "../../../server/areas/map.ts";
import { answerInProcess, type InProcess } from "../../../server/in-process.ts";
import { setMainPack } from "../../../src/app/lpk.ts";
import { setModels } from "../../../src/app/models.ts";
import { screens } from "../../../src/app/screens.ts";
import { CLangPack } from "../../../src/core/lang-pack.ts";
import { Walk } from "../../../src/device/walk.ts";
import { CModelMgr } from "../../../src/model/model-mgr.ts";
import { completeManagers } from "../complete-managers.ts";
import main from "../lpk/en/main.json";
import texts from "../lpk/en/texts.json";
import { CHRAMModelMgr } from "../model-mgr.ts";
import attendanceArea from "../practice.ts";
import { AmIFramePanel } from "./journal.ts";

const plant = practicePlaces[1]!;
const boxes: string[] = [];
const notices: string[] = [];
let server: InProcess;
let walk: Walk;

beforeEach(async () => {
  setMainPack(new CLangPack({ ...shellPack, ...texts, ...main }));
  server = answerInProcess([attendanceArea]);
  server.userId = 1;
  boxes.length = 0;
  notices.length = 0;
  screens.showBox = ({ markup }) => boxes.push(markup);
  walk = new Walk({
    notify: ({ id }) => notices.push(id),
    cancelNotification: async (id) => void notices.splice(notices.indexOf(id), 1),
  });
  walk.to(plant.longitude, plant.latitude);
  const root = new CModelMgr();
  setModels(Object.assign(root, { mdlHRAMMgr: new CHRAMModelMgr() }));
  completeManagers();
  await root.GetAppMgr().GetSelfInfo();
});
afterEach(() => vi.useRealTimers());

async function openPanel(): Promise<AmIFramePanel> {
  const panel = new AmIFramePanel();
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

it("a punch stands in the day at once; two taps make one, and a refused one is told", async () => {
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
  server.refused.add("PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch");
  await page.punch();
  expect([page.state.punchedAt, boxes.length, page.state.isPunching]).toEqual(["", 1, false]);
});
