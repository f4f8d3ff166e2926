import { expect, test } from "vitest";
import cases from "../../../../src/evidence/claims/finding_cases.json";
import type { ReviewFinding } from "../../api/contracts";
import { canBeDismissed, obstaclesOf } from "./claims";

test.each(cases)("$rule stands in the way as the backend says", (wanted) => {
    const finding = { ...wanted, resolved: false } as unknown as ReviewFinding;
    expect(obstaclesOf({ findings: [finding] })).toHaveLength(wanted.is_obstacle ? 1 : 0);
    expect(obstaclesOf({ findings: [{ ...finding, resolved: true }] })).toEqual([]);
    expect(canBeDismissed(finding)).toBe(wanted.can_be_dismissed);
});
