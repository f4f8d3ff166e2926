import type { ReviewStatus } from "../../api/contracts";
import { Icon } from "../../kit/Icon";
import { tooltip } from "../../kit/Tooltip";
import { reviewStatuses } from "../../labels/review";
import "./status-chip.css";

type Props = { status: ReviewStatus; compact?: boolean };

// How far the review of a piece, a text or a claim has come.
export function StatusChip({ status, compact }: Props) {
    const { label, icon, help } = reviewStatuses[status];
    return (
        <span
            className={`review-chip review-chip--${status.toLowerCase().replaceAll("_", "-")}`}
            aria-description={help}
            {...tooltip(help)}
        >
            <Icon name={icon} size={14} />
            <span className={compact ? "sr-only" : undefined}>{label}</span>
        </span>
    );
}
