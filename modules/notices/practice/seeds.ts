/*
 * Fills a new practice server with sample notices through `addSampleNotice`, which stores each
 * with a time relative to one reading of the clock. They cover a long list of menus, hostile HTML,
 * a notice with picture, attachment and discussion, and a draft. Files are stored before the
 * notice that refers to them, and the post is added last because it needs the notice's thread.
 */
import { CAttMgr } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { getSamplePicture } from "../../../server/sample-picture.ts";
import { storeFile } from "../../../server/uploads.ts";
import type { NoticeBoard } from "./board.ts";

const [hourMs, dayMs] = [3_600_000, 86_400_000];

/** Contains scripts, which the client must remove before it shows the notice. */
const htmlWithScripts = `<p onclick="document.title = 'clicked'">${localize("请先核对发件人。|Check the sender first.")}</p>
<script>document.title = "script"</script><img src="nowhere" onerror="document.title = 'error'" alt="">
<p><a href="javascript:document.title = 'link'">${localize("了解更多|Read more")}</a></p>`;

export function addSampleNotices(company: Company, board: NoticeBoard): void {
  const now = Date.now();
  const allowEverybody = () => true;
  // Counts down so that the oldest is added first: week 130 gives no. 1, and week 1 gives no. 130,
  // published seven days ago. Only the last two, weeks 2 and 1, are left unread, though not for
  // their author.
  for (let week = 130; week > 0; week -= 1) {
    const notice = {
      nAuthor: 5,
      stTitle: localize(`食堂菜单 第 ${131 - week} 期|Canteen menu no. ${131 - week}`),
      stContent: `<p>${localize("本周食堂菜单已更新。|This week's canteen menu is out.")}</p>`,
    };
    board.addSampleNotice(notice, now - week * 7 * dayMs, { isReadByAll: week > 2 });
  }
  // The angle brackets in the title are plain text, so the title must be escaped wherever it
  // becomes part of HTML.
  board.addSampleNotice(
    { nAuthor: 3, stTitle: localize("谨防 <钓鱼> 邮件|Beware of <phishing> mails"), stContent: htmlWithScripts },
    now - 3 * dayMs,
  );
  // Must be stored before `tripHtml` is built, which puts the file's id, the first cell of the
  // returned row, into the picture's address.
  const pictureFile = storeFile(
    company,
    { name: localize("活动.png|Outing.png"), type: "image/png", content: getSamplePicture() },
    allowEverybody,
  );
  const scheduleContent = Buffer.from(
    localize("07:30 公司门口集合\n09:00 登山\n12:00 午餐|07:30 Meet at the gate\n09:00 Hike\n12:00 Lunch"),
  );
  const attachments = new CAttMgr();
  attachments.AddAtt(
    storeFile(
      company,
      { name: localize("日程.txt|Schedule.txt"), type: "text/plain", content: scheduleContent },
      allowEverybody,
    ),
  );
  const tripHtml = `<p>${localize("本周六公司组织<b>登山活动</b>，欢迎家属参加。|We are <b>going hiking</b> this Saturday. Families are welcome.")}</p>
<p><img src="/KVB/GEN/ATT/Retrive?att_id=${pictureFile[0]}" alt="${localize("活动|Outing")}"></p>
<p>${localize("集合时间：07:30|We meet at 07:30.")}</p>`;
  const invitationId = board.addSampleNotice(
    { nAuthor: 3, stTitle: localize("周六登山活动|Hike on Saturday"), stContent: tripHtml, iAttInfo: attachments },
    now - 2 * hourMs,
    {
      hasThread: true,
    },
  );
  // The empty `stSubmitTime` replaces the default time, so this is a draft that only person 3 can
  // read.
  board.addSampleNotice(
    {
      nAuthor: 3,
      stTitle: localize("年会筹备|Preparing the annual party"),
      stContent: localize("<p>待定</p>|<p>To be decided</p>"),
      stSubmitTime: "",
    },
    now - hourMs,
  );
  // The thread exists because the invitation was added with `hasThread`; without that, `get` would
  // return undefined here.
  board.discussionByNotice
    .get(invitationId)!
    .addPost(company.people.get(4)!, { content: localize("我和家人一起去。|I'll come with my family.") });
}
