import { type ReactNode, useState } from "react";
import type { RpcError } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useForm } from "../../hooks/useForm";
import { useKept } from "../../hooks/useKept";
import { Button, IconButton } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { takeFocus } from "../../kit/focus";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { SidePanel, SplitPane } from "../../kit/SplitPane";
import { FieldsOf } from "../../kit/unread";
import { Entry } from "./Entry";
import { type FieldsProps, RecordForm } from "./RecordForm";
import { Scrolled } from "./Scrolled";

type Props<Stored, Input> = {
    // Under which its open form is kept.
    name: string;
    title: string;
    help: string;
    from: { data: Stored[] | undefined; error: RpcError | null; refetch: () => Promise<unknown> };
    loading: string;
    none: { title: string; body: string };
    // What it is called in the names of its buttons.
    row: (item: Stored) => { title: ReactNode; details: ReactNode; called: string };
    // Says whether it is gone.
    remove: (item: Stored) => Promise<boolean>;
    // Asked before.
    question: (item: Stored) => { title: string; body: string };
    blank: Input;
    edit: (item: Stored) => Input;
    save: (input: Input) => Promise<Stored>;
    texts: {
        add: string;
        formOfNew: [title: string, label: string];
        formOfKnown: [string, string];
        save: string;
        saved: string;
    };
    Fields: (props: FieldsProps<Input>) => ReactNode;
};

const NEW = "new";

// Records that are stored one by one. Their list stays where it is while one of them is edited beside it.
export function Records<Stored extends { id: string }, Input extends object>({
    name,
    title,
    help,
    from,
    loading,
    none,
    row,
    remove,
    question,
    blank,
    edit,
    save,
    texts,
    Fields,
}: Props<Stored, Input>) {
    const [open, setOpen] = useKept<string | null>(name, null);
    const [isAsked, setIsAsked] = useState(false);
    // Whose button takes the focus, since the form that had it is gone.
    const [left, setLeft] = useState<string | null>(null);
    const known = from.data?.find(({ id }) => id === open);
    const formName = `${name} ${open}`;
    const form = useForm(
        formName,
        { data: open === NEW ? blank : known && edit(known), refetch: from.refetch },
        save,
    );
    const isOpen = open !== null && form.value !== undefined;

    function begin(id: string) {
        if (isOpen && form.isChanged && id !== open)
            return notify.info("Guarda o cancela antes lo que estás escribiendo");
        setOpen(id);
        setIsAsked(true);
        setLeft(null);
    }
    function leave(id: string) {
        setOpen(null);
        setLeft(id);
    }
    const [doomed, setDoomed] = useState<Stored | null>(null);
    const removal = useAction(async (item: Stored) => {
        const isGone = await remove(item);
        setDoomed(null);
        if (!isGone) return;
        setLeft(NEW);
        if (item.id !== open) return;
        form.discard();
        setOpen(null);
    });

    const [formTitle, formLabel] = open === NEW ? texts.formOfNew : texts.formOfKnown;
    return (
        <SplitPane
            name="perfil-formulario"
            label="el formulario"
            side="right"
            size={440}
            min={340}
            max={640}
            isOpen={isOpen}
            pane={
                form.value && (
                    <SidePanel flush title={formTitle}>
                        <FieldsOf value={formName}>
                            <RecordForm
                                key={open}
                                label={formLabel}
                                saveLabel={texts.save}
                                value={form.value}
                                set={form.set}
                                save={async () => {
                                    const { id } = await form.save();
                                    notify.ok(texts.saved);
                                    leave(id);
                                }}
                                onCancel={() => {
                                    form.discard();
                                    leave(open ?? NEW);
                                }}
                                isAsked={isAsked}
                                Fields={Fields}
                            />
                        </FieldsOf>
                    </SidePanel>
                )
            }
        >
            <Scrolled>
                <Panel
                    flush
                    className="perfil-records"
                    title={title}
                    description={help}
                    actions={
                        <Button
                            // It leaves its place free, or the list would move.
                            className={isOpen ? "perfil-unseen" : undefined}
                            variant="primary"
                            icon="plus"
                            ref={left === NEW ? takeFocus : undefined}
                            onClick={() => begin(NEW)}
                        >
                            {texts.add}
                        </Button>
                    }
                >
                    <Loaded from={from} label={loading}>
                        {(items) =>
                            items.length === 0 ? (
                                !isOpen && <Notice title={none.title} body={none.body} />
                            ) : (
                                <ul ref={oneStop}>
                                    {items.map((item) => {
                                        const { title, details, called } = row(item);
                                        return (
                                            <Entry
                                                key={item.id}
                                                title={title}
                                                isOpen={isOpen && item.id === open}
                                                actions={
                                                    <>
                                                        <Button
                                                            size="sm"
                                                            aria-label={`Editar ${called}`}
                                                            ref={left === item.id ? takeFocus : undefined}
                                                            onClick={() => begin(item.id)}
                                                        >
                                                            Editar
                                                        </Button>
                                                        <IconButton
                                                            icon="trash"
                                                            label={`Eliminar ${called}`}
                                                            disabled={removal.busy}
                                                            onClick={() => setDoomed(item)}
                                                        />
                                                    </>
                                                }
                                            >
                                                {details}
                                            </Entry>
                                        );
                                    })}
                                </ul>
                            )
                        }
                    </Loaded>
                </Panel>
            </Scrolled>
            {doomed && (
                <ConfirmDialog
                    open
                    danger
                    title={question(doomed).title}
                    confirmLabel="Eliminar"
                    busy={removal.busy}
                    onConfirm={() => removal.run(doomed)}
                    onClose={() => setDoomed(null)}
                >
                    <p>{question(doomed).body}</p>
                </ConfirmDialog>
            )}
        </SplitPane>
    );
}
