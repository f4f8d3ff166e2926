import { Copies } from "./Copies";
import { FreeSpace } from "./FreeSpace";
import { MissingFiles } from "./MissingFiles";
import { Trash } from "./Trash";

export function Maintenance() {
    return (
        <div className="archive-maintenance">
            <Copies />
            <div className="vm-stack">
                <MissingFiles />
                <FreeSpace />
                <Trash />
            </div>
        </div>
    );
}
