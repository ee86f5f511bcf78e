import { CAttMgr } from "#records";
import type { Company } from "../../../server/company.ts";
import { samplePicture } from "../../../server/sample-picture.ts";
import { keepFile } from "../../../server/uploads.ts";
import type { Board } from "./board.ts";

const [hour, day] = [3_600_000, 86_400_000];

/** What a careless or a malicious author may leave in a text. */
const withScript = `<p onclick="document.title = 'clicked'">请先核对发件人。</p>
<script>document.title = "script"</script><img src="nowhere" onerror="document.title = 'error'" alt="">
<p><a href="javascript:document.title = 'link'">了解更多</a></p>`;

export function seedNotices(company: Company, board: Board): void {
  const now = Date.now();
  const everybody = () => true;
  for (let week = 130; week > 0; week -= 1) {
    const notice = { nAuthor: 5, stTitle: `食堂菜单 第 ${131 - week} 期`, stContent: "<p>本周食堂菜单已更新。</p>" };
    board.add(notice, now - week * 7 * day, { isReadByAll: week > 2 });
  }
  board.add({ nAuthor: 3, stTitle: "谨防 <钓鱼> 邮件", stContent: withScript }, now - 3 * day);
  const picture = keepFile(company, { name: "活动.png", type: "image/png", content: samplePicture() }, everybody);
  const list = Buffer.from("07:30 公司门口集合\n09:00 登山\n12:00 午餐");
  const iAttInfo = new CAttMgr();
  iAttInfo.AddAtt(keepFile(company, { name: "日程.txt", type: "text/plain", content: list }, everybody));
  const trip = `<p>本周六公司组织<b>登山活动</b>，欢迎家属参加。</p>
<p><img src="/KVB/GEN/ATT/Retrive?att_id=${picture[0]}" alt="活动"></p><p>集合时间：07:30</p>`;
  const invitation = board.add({ nAuthor: 3, stTitle: "周六登山活动", stContent: trip, iAttInfo }, now - 2 * hour, {
    hasThread: true,
  });
  board.add({ nAuthor: 3, stTitle: "年会筹备", stContent: "<p>待定</p>", stSubmitTime: "" }, now - hour);
  board.threads.get(invitation)!.post(company.people.get(4)!, { content: "我和家人一起去。" });
}
