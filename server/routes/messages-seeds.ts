/** Sample messages of every type, with long conversations and a group. */
import type { Company } from "../company.ts";
import { localize } from "../localize.ts";
import { skipPush } from "../todos.ts";
import type { ValueTree } from "../trees.ts";
import { storeFile } from "../uploads.ts";
import type { MessageStore } from "./messages.ts";

/**
 * A message to be sent later by sendMessage. `from` and `to` pick the people, and the remaining
 * fields go on as the content, where missing ones get the store's defaults.
 */
interface SampleMessage {
  from: number;
  /**
   * A number is a person's id, a string the id of a group. Both become text before they reach the
   * store.
   */
  to: string | number;
  /**
   * Age of the message when the samples are added. It decides the sending order and whether the
   * message goes out before or after the group is created.
   */
  minutesAgo: number;
  stBody?: string;
  stType?: string;
  args?: ValueTree;
}

/**
 * These ids must exist in the company's people, as must the bare numbers used as senders and group
 * members below.
 */
const [employee, manager, hr, admin] = [1, 2, 3, 4];
const minutesPerDay = 24 * 60;

const landscapeSvg = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="360" viewBox="0 0 480 360">
<path fill="#dbe9f4" d="M0 0h480v360H0z"/><circle cx="330" cy="110" r="38" fill="#ff9d5c"/>
<path fill="#9fc3b6" d="M0 230 120 150l90 70 90-110 180 140v110H0z"/><path fill="#4c8577" d="M0 300l150-70 130 60 200-80v150H0z"/></svg>`;

/** Returns a quiet tone as a WAV file with 8 bits per sample. */
function makeTone(seconds: number): Buffer {
  // With one byte per sample and one channel, a second takes 8000 bytes, so a clip of 2 seconds
  // has 16000 bytes of data after the 44 bytes of header.
  const sampleRate = 8000;
  const dataSize = sampleRate * seconds;
  const wavHeader = Buffer.alloc(44);
  wavHeader.write("RIFF", 0);
  // The RIFF size counts what follows this field: the other 36 header bytes and the data. One
  // second gives 8036.
  wavHeader.writeUInt32LE(36 + dataSize, 4);
  wavHeader.write("WAVEfmt ", 8);
  // Length of the format block, which ends just before "data" at offset 36. The next two fields
  // mean uncompressed PCM and one channel.
  wavHeader.writeUInt32LE(16, 16);
  wavHeader.writeUInt16LE(1, 20);
  wavHeader.writeUInt16LE(1, 22);
  wavHeader.writeUInt32LE(sampleRate, 24);
  // Bytes per second equal samples per second because each sample frame is a single byte. More
  // channels or wider samples would change this field and the next two.
  wavHeader.writeUInt32LE(sampleRate, 28);
  wavHeader.writeUInt16LE(1, 32);
  wavHeader.writeUInt16LE(8, 34);
  wavHeader.write("data", 36);
  wavHeader.writeUInt32LE(dataSize, 40);
  // WAV samples of 8 bits are unsigned with silence at 128, so the sine moves between 108 and 148.
  // A period takes about 38 samples, which makes a tone of roughly 212 Hz.
  const audioSamples = Buffer.from(
    Array.from({ length: dataSize }, (_, index) => 128 + Math.round(20 * Math.sin(index / 6))),
  );
  return Buffer.concat([wavHeader, audioSamples]);
}

export function addSampleMessages(store: MessageStore, company: Company): void {
  // Stores a file and returns the arguments for an "ATT" message. Both ends of the conversation
  // have to be listed in `readerIds`, because the file has its own read check apart from the
  // message; the admin passes it without being listed.
  const storeAttachment = (name: string, type: string, content: string | Buffer, ...readerIds: number[]): ValueTree => {
    const mayRead = ({ id }: { id: number }) => readerIds.includes(id) || id === admin;
    const [ID, Name, Type] = storeFile(company, { name, type, content: Buffer.from(content) }, mayRead);
    return { ID: BigInt(ID), Name, Type };
  };
  // `seconds` sets both the length of the tone and the duration in the arguments, so the two
  // agree. Clips are readable for the employee and the manager, so they fit only messages between
  // these two.
  const storeVoiceClip = (seconds: number): ValueTree => ({
    ...storeAttachment("20261222081600.m4a", "audio/mpeg", makeTone(seconds), employee, manager),
    Supplements: { Duration: seconds },
  });
  // Stands in for the part of an API call that the store needs. The `!` hides an unknown id from
  // the type checker; sending would then fail on `user.id`.
  const contextOf = (id: number) => ({ user: company.people.get(id)!, push: skipPush, session: "" });

  const sampleTexts = [
    "考勤表收到了|I've got the timesheet",
    "请补一下材料|Please send the missing documents",
    "好的|OK",
    "明天上午可以吗|Would tomorrow morning suit you?",
  ].map(localize);
  // Every third message comes from the employee, the others from hr. They are 300 minutes apart,
  // from 57600 down to 21900 minutes ago, so all of them are older than the group.
  const longConversation: SampleMessage[] = Array.from({ length: 120 }, (_, index) => ({
    from: index % 3 === 0 ? employee : hr,
    to: index % 3 === 0 ? hr : employee,
    minutesAgo: 40 * minutesPerDay - index * 300,
    stBody: `${localize(`第 ${index + 1} 条：|No. ${index + 1}: `)}${sampleTexts[index % sampleTexts.length]}`,
  }));
  // enough conversations for a second page of the list
  const colleagueMessages: SampleMessage[] = Array.from({ length: 26 }, (_, index) => ({
    from: 10 + index,
    to: employee,
    minutesAgo: 50 * minutesPerDay - index * 60,
    stBody: localize("你好，很高兴认识你！|Hello, nice to meet you!"),
  }));
  // One message per minute, from 4320 down to 4290 minutes ago. All 31 stay unread, since the
  // conversation with person 7 is left out when the employee's are marked below.
  const unreadMessages: SampleMessage[] = Array.from({ length: 31 }, (_, index) => ({
    from: 7,
    to: employee,
    minutesAgo: 3 * minutesPerDay - index,
    stBody: localize(`样品 ${index + 1} 已寄出|Sample ${index + 1} has been sent`),
  }));
  const todaysMessages: SampleMessage[] = [
    {
      from: manager,
      to: employee,
      minutesAgo: 95,
      stBody: localize("早上好！新的量具到了。[##D20-sun]|Good morning! The new gauges have arrived. [##D20-sun]"),
    },
    {
      from: manager,
      to: employee,
      minutesAgo: 94,
      stType: "ATT",
      args: storeAttachment(localize("量具.svg|Gauges.svg"), "image/svg+xml", landscapeSvg, employee, manager),
    },
    {
      from: employee,
      to: manager,
      minutesAgo: 90,
      stBody: localize(
        "太好了。开线前能校准一下吗？\r\n说明在 www.example.com/gauges?id=1&lang=zh|Great. Can you calibrate them before the line starts?\r\nThe manual is at www.example.com/gauges?id=1&lang=en",
      ),
    },
    { from: manager, to: employee, minutesAgo: 88, stType: "ATT", args: storeVoiceClip(2) },
    { from: manager, to: employee, minutesAgo: 87, stType: "ATT", args: storeVoiceClip(1) },
    {
      from: manager,
      to: employee,
      minutesAgo: 80,
      stType: "ATT",
      args: storeAttachment(
        localize("校准记录.txt|Calibration.txt"),
        "text/plain",
        localize("2026-12-22 合格|2026-12-22 passed"),
        employee,
        manager,
      ),
    },
    { from: manager, to: employee, minutesAgo: 70, stType: "WF/Diz", args: { WfScheme: 2 } },
    { from: employee, to: manager, minutesAgo: 60, stBody: localize("谢谢 [##D00-up]|Thanks [##D00-up]") },
  ];
  const messagesWithModuleLinksOrHtml: SampleMessage[] = [
    {
      from: 5,
      to: employee,
      minutesAgo: 2 * minutesPerDay,
      stType: "IPub/Msg/Diz",
      args: { Title: localize("春节放假通知|Spring Festival holidays") },
    },
    {
      from: 5,
      to: employee,
      minutesAgo: 2 * minutesPerDay - 1,
      stType: "PE/Emp/Diz",
      args: { Name: localize("2026 年度考核|Annual review 2026") },
    },
    {
      from: 5,
      to: employee,
      minutesAgo: 2 * minutesPerDay - 2,
      stType: "TRN/LES/Diz",
      args: { CourseID: 1, LessonID: 1n },
    },
    {
      from: 5,
      to: employee,
      minutesAgo: 2 * minutesPerDay - 3,
      stBody: localize(
        '<img src=x onerror="alert(1)"> <b>不是粗体</b> [##x" onerror="alert(2)]|On the web page it has to be <b>Closed on Friday</b>',
      ),
    },
  ];

  const allMessages = [
    ...longConversation,
    ...colleagueMessages,
    ...unreadMessages,
    ...messagesWithModuleLinksOrHtml,
    ...todaysMessages,
  ];
  // `minutesAgo` stays in `content`, which lets the store backdate the message. `forEach` also
  // passes an index, which this function ignores.
  const sendMessage = ({ from, to, ...content }: SampleMessage) =>
    void store.sendMessage(contextOf(from), String(to), content);
  // The comparison is strict: a message exactly as old as the limit counts as not older and is
  // sent after the group's creation.
  const isOlderThan =
    (minutes: number) =>
    ({ minutesAgo }: SampleMessage) =>
      minutesAgo > minutes;
  const groupAgeMinutes = 5 * minutesPerDay;
  // Oldest first is required. The store gives each message a later time than the one before, so an
  // old message sent after a new one would get the new one's time plus a microsecond.
  allMessages.sort((a, b) => b.minutesAgo - a.minutesAgo);
  // These have to go out before the group exists, because creating it sends a notice dated 7200
  // minutes ago and later messages can't get an earlier time.
  allMessages.filter(isOlderThan(groupAgeMinutes)).forEach(sendMessage);
  const { id } = store.createGroup(contextOf(manager), [employee, hr, 5, 6, 8], groupAgeMinutes);
  // One minute after the creation, so the rename notice follows the creation notice.
  store.renameGroup(contextOf(manager), id, localize("新车间搬迁|Move to the new workshop"), groupAgeMinutes - 1);
  const groupMessages: SampleMessage[] = [
    {
      from: 6,
      to: id,
      minutesAgo: 4 * minutesPerDay,
      stBody: localize("设备清单周五前给大家。|You'll get the equipment list by Friday."),
    },
    { from: employee, to: id, minutesAgo: 4 * minutesPerDay - 3, stBody: localize("收到！|Got it!") },
  ];
  // The two lists overlap in time, so they are merged and sorted again: the group's messages from
  // 5760 minutes ago precede the samples from 4320 minutes ago.
  const messagesSinceGroupCreation = [
    ...groupMessages,
    ...allMessages.filter((message) => !isOlderThan(groupAgeMinutes)(message)),
  ];
  messagesSinceGroupCreation.sort((a, b) => b.minutesAgo - a.minutesAgo).forEach(sendMessage);

  // two conversations of the employee stay unread: one has a few new messages, the other more than a badge can show
  const unreadConversationIds = [String(manager), "7"];
  // Needs all messages to be sent already, as marking covers just those present. The manager's six
  // messages and the 31 from person 7 remain unread for the employee.
  for (const row of store.listConversations(employee))
    if (!unreadConversationIds.includes(row.stConJId)) store.markAsRead(contextOf(employee), row.stConJId);
  for (const userId of [manager, hr])
    for (const row of store.listConversations(userId)) store.markAsRead(contextOf(userId), row.stConJId);
}
