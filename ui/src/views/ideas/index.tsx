import { useState } from "react";
import type { IdeasRefreshResult, IdeaView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useCommands } from "../../hooks/commands";
import { queueInTurn, resultOf } from "../../hooks/jobs";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useIsRunning } from "../../hooks/useJob";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { today } from "../../kit/days";
import { count } from "../../kit/format";
import { Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { tooltip } from "../../kit/Tooltip";
import { Board } from "./Board";
import { pageCommands } from "./commands";
import { Feeds } from "./Feeds";
import { NewIdea } from "./NewIdea";
import { Ranking } from "./Ranking";
import { useAdded, useFilters } from "./shared";
import "./ideas.css";

const tabs = [
    { value: "tablon", label: "Tablón", Body: Board },
    { value: "fuentes", label: "Fuentes y actualización", Body: Feeds },
    { value: "orden", label: "Cómo se ordenan", Body: Ranking },
];

function tell({
    created,
    duplicates_skipped: known,
    feeds_ok: asked,
    feeds_failed: failed,
    feeds_skipped: unreachable,
    offline,
    messages,
}: IdeasRefreshResult) {
    const found = `${count(created, "idea nueva", "ideas nuevas")} · ${known} ya conocidas`;
    const all = messages.join(". ");
    if (offline) notify.warn("Sin conexión: solo se han revisado fuentes locales", messages.at(-1));
    else if (failed + unreachable > 0) notify.warn(found, all);
    else if (asked === 0) notify.info("No había nada que consultar", all);
    else notify.ok("Ideas actualizadas", [found, all].filter(Boolean).join(". "));
}

export default function Ideas() {
    const address = useAddress("ideas");
    const [shown, setShown] = useKept("pestaña", "tablon");
    const [filters, setFilters] = useFilters();
    const [, setAdded] = useAdded();
    const [isAdding, setIsAdding] = useState(false);
    const { value, Body } = tabs.find((tab) => tab.value === shown) ?? tabs[0];
    const isRunning = useIsRunning("library.ideas_refresh");
    const refresh = useAction(async () => {
        const args = { today: today(), force: true, line_id: filters.line || undefined };
        const job = await queueInTurn("ideas", () => rpc("library.ideas_refresh", args));
        tell(await resultOf<IdeasRefreshResult>(job));
    });
    const bound = useCommands(pageCommands, {
        create: () => setIsAdding(true),
        refresh: !refresh.busy && refresh.run,
    });

    function added({ idea }: IdeaView) {
        setIsAdding(false);
        setShown("tablon");
        setFilters({ status: "NEW", line: "", origin: "" });
        setAdded(idea.id);
        address.put({ idea: idea.id });
    }

    return (
        <Page
            flush
            title="Ideas"
            description="Temas con origen comprobable: tus publicaciones, búsquedas en fuentes oficiales, efemérides verificadas y lo que tú añadas."
            actions={
                <>
                    <Button icon="refresh" busy={refresh.busy || isRunning} onClick={() => refresh.run()}>
                        Actualizar
                    </Button>
                    <Button
                        variant="primary"
                        icon="plus"
                        {...tooltip(bound.create.label, "N")}
                        onClick={() => setIsAdding(true)}
                    >
                        Nueva idea
                    </Button>
                </>
            }
        >
            <div className="vm-tabbed">
                <Tabs
                    label="Secciones de Ideas"
                    idPrefix="ideas"
                    tabs={tabs}
                    value={value}
                    onChange={setShown}
                />
                <TabPanel idPrefix="ideas" value={value}>
                    <Body />
                </TabPanel>
            </div>
            {isAdding && <NewIdea onSaved={added} onClose={() => setIsAdding(false)} />}
        </Page>
    );
}
