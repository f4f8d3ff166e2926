import "./key.css";

export function Key({ children }: { children: string }) {
    return <kbd className="vm-kbd">{children}</kbd>;
}
