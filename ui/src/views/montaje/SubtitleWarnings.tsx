import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import type { PlayerControl } from "../../kit/playerControl";
import { select } from "./editing/cursor";
import type { OpenList } from "./editing/openList";
import { itemsOf } from "./list/items";

// Subtitles that may say what was cut out.
export function SubtitleWarnings({ open, player }: { open: OpenList; player: PlayerControl }) {
    const unsure = itemsOf(open.list).filter(
        ({ enabled, kind }) => enabled && kind.type === "SUBTITLE" && kind.needs_manual_review,
    );
    if (unsure.length === 0) return null;
    function showNext() {
        const { id, timeline } = unsure.find((item) => item.timeline.start_ns > player.now) ?? unsure[0];
        player.seek(timeline.start_ns);
        select(id);
    }
    return (
        <ul className="editor__warnings">
            <li>
                <Icon name="triangle" />
                <span>
                    {count(
                        unsure.length,
                        "subtítulo puede decir algo que ya no se oye",
                        "subtítulos pueden decir algo que ya no se oye",
                    )}
                    .
                </span>
                <Button size="sm" onClick={showNext}>
                    Comprobar
                </Button>
            </li>
        </ul>
    );
}
