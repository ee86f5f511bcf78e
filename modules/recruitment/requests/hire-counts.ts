/** Read-only section of a requisition: how the server has distributed its hires among the departments' quotas. */
import { alwaysPresent, type FormContext, number, readOnlySection, readOnlyText, rowList } from "#forms";
import { CConfig, dword, values } from "#records";
import { makeHireAllocationRows } from "../allocations.ts";

const hiresByDepartmentColumn = values("JobCount Alloc.", dword);

function makeHireAllocationTree({ request }: FormContext): CConfig | null {
  // Reads the counts that came with the request in cfgSupplements, not in its form.
  const rows = makeHireAllocationRows(hiresByDepartmentColumn.read(request.cfgSupplements, ""));
  // Null instead of an empty tree tells the section that there is nothing to show.
  if (rows.length === 0) return null;
  const tree = new CConfig();
  // The row's position becomes its key, and its first element is left out because the grid has no
  // column for it.
  rows.forEach(([, name, count], index) => {
    tree.WriteString(String(index), "Name", name);
    tree.WriteDWord(String(index), "Count", count);
  });
  return tree;
}

export const hireCountsSection = readOnlySection("hr_stf.Hire Count Schema", makeHireAllocationTree, {
  Grid: rowList(
    { Name: alwaysPresent(readOnlyText("")), Count: alwaysPresent(number("count", "", { readOnly: true })) },
    { grows: false, summary: { title: "Name", amount: ["Count"] } },
  ),
});
