import type { SourceRecord, SourceSummary } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { tooltip } from "../../kit/Tooltip";
import {
    checkedOn,
    evidenceTypes,
    sourceProviders,
    sourceValidations,
    textAvailabilities,
} from "../../labels/sources";
import { NoticeBadges } from "./NoticeBadges";
import { shortReference } from "./references";
import "./sources.css";

// What lists know of a source is enough for the compact form.
type Props = ({ source: SourceSummary; compact: true } | { source: SourceRecord; compact?: false }) & {
    // Makes the title a button that covers what the card stands in.
    onOpen?: () => void;
    isOpen?: boolean;
};

function numbersOf({ doi, pmid, canonical_url: url }: SourceRecord) {
    return [doi && `doi:${doi}`, pmid && `PMID ${pmid}`].filter(Boolean).join(" · ") || url;
}

// What one has to know of a source before relying on it.
export function SourceCard({ source, compact, onOpen, isOpen }: Props) {
    const { label, icon, help, isBad } = sourceValidations[source.validation_status];
    const title = source.title || "(sin título)";
    const known = [source.provider, ...source.confirmed_by].map((provider) => sourceProviders[provider]);
    return (
        <div className="source-card">
            <p className="source-card__title">
                {onOpen ? (
                    <button
                        type="button"
                        className="vm-opener"
                        aria-current={isOpen || undefined}
                        onClick={onOpen}
                    >
                        {title}
                    </button>
                ) : (
                    title
                )}
            </p>
            <p className="muted">{shortReference(source) || "Sin autores ni revista declarados"}</p>
            <div className="source-card__state">
                <span aria-description={help} {...tooltip(help)}>
                    <Badge tone={isBad ? "danger" : "outline"} icon={icon}>
                        {label}
                    </Badge>
                </span>
                <NoticeBadges notices={source.notices} />
                <span>{[...new Set(known)].join(" · ")}</span>
                <span>{textAvailabilities[source.text_availability]}</span>
                {!compact && (
                    <>
                        <span>{evidenceTypes[source.evidence_type]}</span>
                        <span>{checkedOn(source)}</span>
                    </>
                )}
            </div>
            {!compact && <p className="mono">{numbersOf(source)}</p>}
        </div>
    );
}
