/** How the server has spread the hires of a requisition over the plans of departments. */
import { always, info, lines, number, type Setting, shownFrom } from "#forms";
import { CConfig, dword, values } from "#records";
import { allocationRows } from "../allocations.ts";

const counts = values("JobCount Alloc.", dword);

function allocationOf({ request }: Setting): CConfig | null {
  const rows = allocationRows(counts.read(request.cfgSupplements, ""));
  if (rows.length === 0) return null;
  const tree = new CConfig();
  rows.forEach(([, name, count], index) => {
    tree.WriteString(String(index), "Name", name);
    tree.WriteDWord(String(index), "Count", count);
  });
  return tree;
}

export const hireCounts = shownFrom("hr_stf.Hire Count Schema", allocationOf, {
  Grid: lines(
    { Name: always(info("")), Count: always(number("count", "", { readOnly: true })) },
    { grows: false, brief: { title: "Name", amount: ["Count"] } },
  ),
});
