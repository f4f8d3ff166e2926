import "./progress.css";

type ProgressProps = { value?: number | null; label: string };

// Without a value it shows that something is under way, not how far it is.
export function Progress({ value, label }: ProgressProps) {
    const percent = typeof value === "number" ? Math.round(Math.min(1, Math.max(0, value)) * 100) : undefined;
    return (
        <div
            className={percent === undefined ? "vm-progress vm-progress--indeterminate" : "vm-progress"}
            role="progressbar"
            aria-label={label}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={percent}
        >
            <div
                className="vm-progress__bar"
                style={percent === undefined ? undefined : { width: `${percent}%` }}
            />
        </div>
    );
}

export function Spinner({ label }: { label: string }) {
    return (
        <div className="vm-loading" role="status">
            <span className="vm-spinner" aria-hidden />
            {label}
        </div>
    );
}
