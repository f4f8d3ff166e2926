import { Fragment, type ReactNode } from "react";
import { Link, useInRouterContext } from "react-router";

// What places of the program are called in texts, such as "Ajustes › Transcripción", and their addresses.
let places: Record<string, string> = {};

// Whoever knows the addresses says them.
export function providePlaces(known: Record<string, string>) {
    places = known;
}

// A text that tells where something can be done leads there.
export function Advice({ children }: { children: ReactNode }) {
    const canLead = useInRouterContext();
    if (typeof children !== "string" || !canLead || !children.includes(" › ")) return children;
    const known = new RegExp(`(${Object.keys(places).join("|")})`);
    return children.split(known).map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place in the text
        <Fragment key={index}>{part in places ? <Link to={places[part]}>{part}</Link> : part}</Fragment>
    ));
}
