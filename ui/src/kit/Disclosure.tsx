import { type ReactNode, useEffect, useState } from "react";
import { Icon } from "./Icon";
import { names } from "./names";
import "./disclosure.css";

type Props = {
    summary: ReactNode;
    // From the beginning, or once there is a reason to look.
    isWanted?: boolean;
    className?: string;
    children: ReactNode;
};

// What isn't needed at once. It is made when it is first opened. The browser's own element has no role in the program's
// window, and tells nobody whether it is open.
export function Disclosure({ summary, isWanted = false, className, children }: Props) {
    const [isOpen, setIsOpen] = useState(isWanted);
    const [isMade, setIsMade] = useState(isWanted);
    useEffect(() => {
        if (isWanted) setIsOpen(true);
    }, [isWanted]);
    if (isOpen && !isMade) setIsMade(true);
    return (
        <div className={names("vm-disclosure", className)}>
            <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
                <Icon name={isOpen ? "chevronDown" : "chevronRight"} size={14} />
                <span>{summary}</span>
            </button>
            {isMade && <div hidden={!isOpen}>{children}</div>}
        </div>
    );
}
