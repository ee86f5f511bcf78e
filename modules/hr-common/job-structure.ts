/** Charts of promotions: the children of a job are the jobs that can be promoted to it. */
import type { CPartJobPosition } from "./records.ts";

export interface JobNode {
  id: string;
  name: string;
  data: Record<string, unknown>;
  children: JobNode[];
}

const colors = (
  "#ED8990 #1E74B6 #4CA76C #E86C75 #FF9466 #555555 #7473B0 #524F9C " +
  "#70B33E #7A8BA7 #39C532 #B04E32 #33B5EA #FF6D00 #CC0000 #227DCC"
).split(" ");

type MakeNode = (job: CPartJobPosition, depth: number, childrenOf: () => JobNode[]) => JobNode;

/** Skips jobs that are already on the path from the root, because promotions can form a circle. */
function tree(jobs: CPartJobPosition[], root: number, bIncDeprecated: boolean, make: MakeNode): JobNode | object {
  const buildNode = (job: CPartJobPosition, above: readonly number[]): JobNode => {
    const path = [...above, job.nId];
    return make(job, above.length, () =>
      jobs
        .filter((one) => (bIncDeprecated || !one.bIsDeprecated) && !path.includes(one.nId))
        .filter((one) => one.stPromoteJob.split(",").includes(String(job.nId)))
        .map((one) => buildNode(one, path)),
    );
  };
  const top = jobs.find(({ nId }) => nId === root);
  return top ? buildNode(top, []) : {};
}

const uniqueId = ({ nId }: CPartJobPosition): string => `${nId}_${Math.random()}`;

/** Returns the widths of a node in px, so that its texts fit. */
function measureNode(texts: readonly string[]) {
  const pen = document.createElement("canvas").getContext("2d")!;
  pen.font = getComputedStyle(document.body).font;
  const width = Math.max(50, ...texts.map((text) => Math.ceil(pen.measureText(text).width)));
  return { nLabelWidth: width + 10, nNodeWidth: width + 15 };
}

/** Returns the chart below the job `root`. With `isPast`, nodes don't tell whether the job is deprecated. */
export const jobStructure = (
  jobs: CPartJobPosition[],
  root: number,
  bIncDeprecated = false,
  isPast = false,
): JobNode | object =>
  tree(jobs, root, bIncDeprecated, (job, depth, childrenOf) => {
    const { stTitle, stNumber, _nUsers, bIsDeprecated } = job;
    const children = childrenOf();
    const data = {
      stNumber,
      nCount: children.length,
      ...(depth > 0 && !isPast && { bIsDeprecated }),
      get size() {
        return measureNode([stTitle, stNumber]);
      },
    };
    return { id: uniqueId(job), name: `${stTitle} (${_nUsers})`, data, children };
  });

export function buildJobChart(
  jobs: CPartJobPosition[],
  root: number,
  bIncDeprecated = false,
  isPast = false,
): JobNode | object {
  let colour = 0;
  return tree(jobs, root, bIncDeprecated, (job, depth, childrenOf) => {
    const { stTitle, stNumber, _nUsers, bIsDeprecated } = job;
    colour = (colour + 1) % colors.length;
    const $color = colors[colour];
    const children = depth < 4 ? childrenOf() : [];
    const $area = children.reduce((sum, child) => sum + Number(child.data.$area), _nUsers + 10);
    const data = { stNumber, nUserCount: _nUsers, $color, $area, ...(depth > 0 && !isPast && { bIsDeprecated }) };
    return { id: uniqueId(job), name: stTitle, data, children };
  });
}
