import { expect, test } from "vitest";
import type { SourceRecord } from "../../api/contracts";
import { formatReference, shortReference } from "./references";

const source = (fields: Partial<SourceRecord>) =>
    ({
        title: "",
        authors: [],
        journal: null,
        year: null,
        volume: null,
        issue: null,
        pages: null,
        doi: null,
        pmid: null,
        canonical_url: "",
        notices: [],
        ...fields,
    }) as unknown as SourceRecord;

const author = (family: string, given: string | null = null) => ({ family, given, orcid: null });

test.each([
    [
        {
            authors: [author("Ruiz", "Ana-María J."), author("Gil")],
            title: "Gripe en mayores.",
            journal: "Rev Ejemplo",
            year: 2021,
            volume: "4",
            issue: "2",
            pages: "10-15",
            doi: "10.1000/x1",
            pmid: "12",
            notices: ["WITHDRAWN"],
        },
        "Ruiz AMJ, Gil. Gripe en mayores. Rev Ejemplo. 2021;4(2):10-15. doi:10.1000/x1 PMID: 12 [Retractado]",
        "Ruiz et al., Rev Ejemplo 2021",
    ],
    [
        {
            authors: Array(7).fill(author("Gil")),
            title: "Guía",
            volume: "4",
            canonical_url: "https://ejemplo.org/guia",
        },
        "Gil, Gil, Gil, Gil, Gil, Gil, et al. Guía. 4. https://ejemplo.org/guia",
        "Gil et al.",
    ],
    [{}, "", ""],
])("a reference says what is known of the source", (fields, reference, short) => {
    expect(formatReference(source(fields as Partial<SourceRecord>))).toBe(reference);
    expect(shortReference(source(fields as Partial<SourceRecord>))).toBe(short);
});
