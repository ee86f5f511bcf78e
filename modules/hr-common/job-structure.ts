/** Charts of promotions: the children of a job are the jobs that can be promoted to it. */
import type { CPartJobPosition } from "./records.ts";

export interface JobNode {
  id: string;
  name: string;
  data: Record<string, unknown>;
  children: JobNode[];
}

const nodeColours = (
  "#ED8990 #1E74B6 #4CA76C #E86C75 #FF9466 #555555 #7473B0 #524F9C " +
  "#70B33E #7A8BA7 #39C532 #B04E32 #33B5EA #FF6D00 #CC0000 #227DCC"
).split(" ");

type MakeJobNode = (job: CPartJobPosition, depth: number, buildChildren: () => JobNode[]) => JobNode;

/** Skips jobs that are already on the path from the root, because promotions can form a circle. */
function buildPromotionTree(
  jobs: CPartJobPosition[],
  rootId: number,
  bIncDeprecated: boolean,
  makeNode: MakeJobNode,
): JobNode | object {
  const buildNode = (job: CPartJobPosition, ancestorIds: readonly number[]): JobNode => {
    const pathFromRoot = [...ancestorIds, job.nId];
    return makeNode(job, ancestorIds.length, () =>
      jobs
        .filter((one) => (bIncDeprecated || !one.bIsDeprecated) && !pathFromRoot.includes(one.nId))
        .filter((one) => one.stPromoteJob.split(",").includes(String(job.nId)))
        .map((one) => buildNode(one, pathFromRoot)),
    );
  };
  const rootJob = jobs.find(({ nId }) => nId === rootId);
  return rootJob ? buildNode(rootJob, []) : {};
}

const makeNodeId = ({ nId }: CPartJobPosition): string => `${nId}_${Math.random()}`;

/** Returns the widths of a node in px, so that its texts fit. */
function measureNode(texts: readonly string[]) {
  const canvasContext = document.createElement("canvas").getContext("2d")!;
  canvasContext.font = getComputedStyle(document.body).font;
  const textWidth = Math.max(50, ...texts.map((text) => Math.ceil(canvasContext.measureText(text).width)));
  return { nLabelWidth: textWidth + 10, nNodeWidth: textWidth + 15 };
}

/** Returns the chart below the job `rootId`. With `isPast`, nodes don't tell whether the job is deprecated. */
export const makePromotionTreeData = (
  jobs: CPartJobPosition[],
  rootId: number,
  bIncDeprecated = false,
  isPast = false,
): JobNode | object =>
  buildPromotionTree(jobs, rootId, bIncDeprecated, (job, depth, buildChildren) => {
    const { stTitle, stNumber, _nUsers, bIsDeprecated } = job;
    const children = buildChildren();
    const nodeData = {
      stNumber,
      nCount: children.length,
      ...(depth > 0 && !isPast && { bIsDeprecated }),
      get size() {
        return measureNode([stTitle, stNumber]);
      },
    };
    return { id: makeNodeId(job), name: `${stTitle} (${_nUsers})`, data: nodeData, children };
  });

export function makePromotionTreemapChartData(
  jobs: CPartJobPosition[],
  rootId: number,
  bIncDeprecated = false,
  isPast = false,
): JobNode | object {
  let colourIndex = 0;
  return buildPromotionTree(jobs, rootId, bIncDeprecated, (job, depth, buildChildren) => {
    const { stTitle, stNumber, _nUsers, bIsDeprecated } = job;
    colourIndex = (colourIndex + 1) % nodeColours.length;
    const nodeColour = nodeColours[colourIndex];
    const children = depth < 4 ? buildChildren() : [];
    const nodeArea = children.reduce((sum, child) => sum + Number(child.data.$area), _nUsers + 10);
    const nodeData = {
      stNumber,
      nUserCount: _nUsers,
      $color: nodeColour,
      $area: nodeArea,
      ...(depth > 0 && !isPast && { bIsDeprecated }),
    };
    return { id: makeNodeId(job), name: stTitle, data: nodeData, children };
  });
}
