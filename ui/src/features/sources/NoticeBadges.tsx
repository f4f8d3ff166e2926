import type { SourceNotice } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { isBlocking, sourceNotices } from "../../labels/sources";

// What is known against a source.
export function NoticeBadges({ notices }: { notices: SourceNotice[] }) {
    return notices.map((notice) => (
        <Badge
            key={notice}
            tone={isBlocking(notice) ? "danger" : "warn"}
            icon={isBlocking(notice) ? "octagon" : "triangle"}
        >
            {sourceNotices[notice]}
        </Badge>
    ));
}
