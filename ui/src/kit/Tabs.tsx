import { useArrowKeys } from "./useArrowKeys";
import "./tabs.css";

type Props<Value extends string> = {
    label: string;
    tabs: { value: Value; label: string }[];
    value: Value;
    idPrefix: string;
    onChange: (value: Value) => void;
};

export function Tabs<Value extends string>({ label, tabs, value, idPrefix, onChange }: Props<Value>) {
    const onKeyDown = useArrowKeys(tabs, value, onChange);
    return (
        <div className="vm-tabs" role="tablist" aria-label={label} onKeyDown={onKeyDown}>
            {tabs.map((tab) => (
                <button
                    key={tab.value}
                    type="button"
                    role="tab"
                    className="vm-tab"
                    id={`${idPrefix}-tab-${tab.value}`}
                    aria-controls={`${idPrefix}-panel-${tab.value}`}
                    aria-selected={tab.value === value}
                    tabIndex={tab.value === value ? 0 : -1}
                    onClick={() => onChange(tab.value)}
                >
                    {tab.label}
                </button>
            ))}
        </div>
    );
}

type PanelProps = React.ComponentProps<"div"> & { idPrefix: string; value: string };

// What the chosen tab shows, tied to it.
export function TabPanel({ idPrefix, value, ...rest }: PanelProps) {
    return (
        <div
            {...rest}
            role="tabpanel"
            id={`${idPrefix}-panel-${value}`}
            aria-labelledby={`${idPrefix}-tab-${value}`}
        />
    );
}
