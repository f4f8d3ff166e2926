import { Fragment } from "react";
import "./key.css";

export function Key({ children }: { children: string }) {
    return <kbd className="vm-kbd">{children}</kbd>;
}

// Several keys, "Ctrl K", each with a cap of its own.
export function Keys({ children }: { children: string }) {
    return children.split(" ").map((key) => (
        <Fragment key={key}>
            <Key>{key}</Key>{" "}
        </Fragment>
    ));
}
