import { useGuardianStanding } from "../../features/guardian/standing";
import { useAddress } from "../../hooks/useAddress";
import { Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { reviewParts } from "../../labels/places";
import { Sources } from "./fuentes/Sources";
import { Guardian } from "./guardian/Guardian";
import { Pieces } from "./piezas/Pieces";

const tabs = [
    { value: "revision", label: reviewParts.revision.label, Body: Pieces },
    { value: "fuentes", label: reviewParts.fuentes.label, Body: Sources },
    { value: "guardian", label: reviewParts.guardian.label, Body: Guardian },
];

export default function Revision() {
    const { get, put } = useAddress("revision");
    const alerts = useGuardianStanding().data?.pending ?? 0;
    const wanted = get("vista") ?? (get("fuente") && "fuentes");
    const { value, Body } = tabs.find((tab) => tab.value === wanted) ?? tabs[0];
    return (
        <Page
            flush
            title="Revisión"
            description="Cada afirmación, con su fuente real, su nivel de comprobación y tu confirmación. Nada figura como verificado sin una persona."
        >
            <div className="vm-tabbed">
                <Tabs
                    label="Secciones de revisión"
                    idPrefix="revision"
                    tabs={tabs.map(({ value, label }) => ({
                        value,
                        label: value === "guardian" && alerts > 0 ? `${label} (${alerts})` : label,
                    }))}
                    value={value}
                    onChange={(tab) => put({ vista: tab })}
                />
                <TabPanel idPrefix="revision" value={value}>
                    <Body />
                </TabPanel>
            </div>
        </Page>
    );
}
