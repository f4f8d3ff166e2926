import { Empty } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { SidePanel } from "../../../kit/SplitPane";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import { FieldsOf } from "../../../kit/unread";
import { useEditor } from "../editing/editor";
import { Report } from "../export/Report";
import { notRun, usePreflight } from "../export/usePreflight";
import { ElementForm } from "./ElementForm";
import { SlideForm } from "./SlideForm";
import { ThemeForm } from "./ThemeForm";

const tabs = [
    { value: "componente", label: "Componente" },
    { value: "lamina", label: "Lámina" },
    { value: "tema", label: "Tema" },
    { value: "revision", label: "Avisos" },
] as const;

export type PanelTab = (typeof tabs)[number]["value"];

// By which the form of the selected component is found.
export const ELEMENT_FORM = "laminas-componente";

type Props = { tab: PanelTab; onChange: (tab: PanelTab) => void; onClose: () => void };

export function Panel({ tab, onChange, onClose }: Props) {
    const { deck, slide, element, go } = useEditor();
    const report = usePreflight();
    const found = report ? report.items.length : 0;
    const shown = tabs.map((one) =>
        one.value === "revision" && found > 0 ? { ...one, label: `${one.label} (${found})` } : one,
    );
    return (
        <SidePanel title="Propiedades" onClose={onClose} flush>
            <Tabs label="Propiedades" idPrefix="laminas" tabs={shown} value={tab} onChange={onChange} />
            <TabPanel idPrefix="laminas" value={tab}>
                {tab === "componente" &&
                    (element ? (
                        <div id={ELEMENT_FORM} key={element.id}>
                            <FieldsOf value={element.id}>
                                <ElementForm element={element} />
                            </FieldsOf>
                        </div>
                    ) : (
                        <p className="panel-hint muted">
                            Selecciona un componente en la lámina o en «Orden de lectura», o añade uno con la
                            barra superior.
                        </p>
                    ))}
                {tab === "lamina" &&
                    (slide ? (
                        <FieldsOf value={slide.id} key={slide.id}>
                            <SlideForm slide={slide} />
                        </FieldsOf>
                    ) : (
                        <Empty icon="slides" title="Este mazo aún no tiene láminas" />
                    ))}
                {tab === "tema" && (
                    <FieldsOf value={deck.id}>
                        <ThemeForm />
                    </FieldsOf>
                )}
                {tab === "revision" && (
                    <div className="panel-report">
                        {report ? (
                            <Report report={report} privacy={notRun} onGo={go} />
                        ) : (
                            <Spinner label="Revisando…" />
                        )}
                    </div>
                )}
            </TabPanel>
        </SidePanel>
    );
}
