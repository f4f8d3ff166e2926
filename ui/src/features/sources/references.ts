import type { SourceRecord, SourceSummary } from "../../api/contracts";

const joined = (parts: (string | number | false | null | undefined)[], separator: string) =>
    parts.filter(Boolean).join(separator);
const ended = (text: string | null) => text?.trim() && `${text.trim().replace(/\.$/, "")}.`;

function initialsOf(given: string | null) {
    return (given ?? "")
        .split(/[\s.-]+/)
        .map((name) => name.charAt(0).toUpperCase())
        .join("");
}

function authorsOf({ authors }: SourceRecord) {
    const known = authors.slice(0, 6).map(({ family, given }) => joined([family, initialsOf(given)], " "));
    return known.length > 0 && `${known.join(", ")}${authors.length > 6 ? ", et al" : ""}.`;
}

function issueOf({ year, volume, issue, pages }: SourceRecord) {
    const number = joined([joined([year, volume], ";"), issue && `(${issue})`], "");
    return ended(joined([number, pages], ":"));
}

// As in a list of references: "Ruiz A, Gil MP. Gripe en mayores. Rev Ejemplo. 2021;4(2):10-15. doi:10.1000/x1".
export function formatReference(source: SourceRecord) {
    const { title, journal, doi, pmid, canonical_url: url, notices } = source;
    return joined(
        [
            authorsOf(source),
            ended(title),
            ended(journal),
            issueOf(source),
            joined([doi && `doi:${doi}`, pmid && `PMID: ${pmid}`], " ") || url,
            (notices.includes("RETRACTED") || notices.includes("WITHDRAWN")) && "[Retractado]",
            notices.includes("PREPRINT") && "[Preprint]",
        ],
        " ",
    );
}

// Of its title, for whoever reads it aloud.
export const languageOf = ({ language }: { language?: string | null }) =>
    language === "spa" || language === "es" ? "es" : "en";

// For little room: "Ruiz et al., Rev Ejemplo 2021".
export function shortReference({
    authors,
    journal,
    year,
}: Pick<SourceSummary, "authors" | "journal" | "year">) {
    const first = authors.length > 0 && joined([authors[0].family, authors.length > 1 && "et al."], " ");
    return joined([first, joined([journal, year], " ")], ", ");
}
