import { Link } from "react-router";
import { useMethod } from "../../hooks/useMethod";
import { plainText } from "../../kit/text";
import { viewAddress } from "../../labels/addresses";

// For whoever looks for a text that went with its project.
export function InTrash({ of, search }: { of: "scripts" | "publications"; search: string }) {
    const { data } = useMethod("library.trashed_texts", {}, { changes: ["project", "piece", "script"] });
    const wanted = plainText(search.trim());
    const found = (data ?? []).filter(
        ({ title, is_publication: isPublication }) =>
            isPublication === (of === "publications") && plainText(title).includes(wanted),
    );
    return (
        found.length > 0 && (
            <p className="muted">
                <Link to={viewAddress("archivo", { vista: "mantenimiento" })}>
                    {found.length} en la papelera
                </Link>
            </p>
        )
    );
}
