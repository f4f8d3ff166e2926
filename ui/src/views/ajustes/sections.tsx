import type { ComponentType } from "react";
import type { IconName } from "../../kit/icons";
import { Empty } from "../../kit/Page";
import { Capabilities } from "./Capabilities";
import { Privacy } from "./Privacy";
import { Shortcuts } from "./Shortcuts";

type Section = { slug: string; label: string; icon: IconName; lead?: string; Body: ComponentType };

// For sections that come with a later part of the program.
function soon(icon: IconName, title: string, body: string) {
    return () => <Empty icon={icon} title={title} body={body} />;
}

export const sections: Section[] = [
    {
        slug: "cloud",
        label: "Vellamor Cloud",
        icon: "send",
        Body: soon(
            "send",
            "Tu conexión con Vellamor Cloud",
            "Aquí conectarás el servicio que redacta y contrasta textos contigo, y verás qué se le envía.",
        ),
    },
    {
        slug: "modelos",
        label: "Transcripción",
        icon: "mic",
        Body: soon(
            "mic",
            "De la voz al texto",
            "Aquí elegirás si tus grabaciones se transcriben en este equipo o en la nube, y con qué modelo.",
        ),
    },
    {
        slug: "privacidad",
        label: "Privacidad y red",
        icon: "lock",
        lead: "Vellamor usa servicios en la nube para generar texto y consulta fuentes bibliográficas. Aquí ves a qué destinos se conecta, qué permisos has dado y qué ha salido, y puedes desconectarlo todo.",
        Body: Privacy,
    },
    {
        slug: "proveedores",
        label: "Otros proveedores",
        icon: "link",
        Body: soon(
            "link",
            "Tus propias claves",
            "Aquí podrás usar tu cuenta de otro proveedor de modelos para las tareas que elijas.",
        ),
    },
    { slug: "capacidades", label: "Capacidades y hardware", icon: "cpu", Body: Capabilities },
    { slug: "atajos", label: "Atajos de teclado", icon: "keyboard", Body: Shortcuts },
    {
        slug: "almacenamiento",
        label: "Almacenamiento",
        icon: "disk",
        Body: soon(
            "disk",
            "Qué ocupa tu trabajo",
            "Aquí verás cuánto espacio usa cada cosa y qué se puede liberar.",
        ),
    },
    {
        slug: "licencias",
        label: "Licencias",
        icon: "book",
        Body: soon(
            "book",
            "El trabajo de otros",
            "Aquí leerás las licencias del software y las tipografías que usa Vellamor.",
        ),
    },
    {
        slug: "diagnostico",
        label: "Diagnóstico",
        icon: "info",
        Body: soon(
            "info",
            "Un informe sin datos personales",
            "Aquí prepararás un informe para pedir ayuda, y verás qué contiene antes de compartirlo.",
        ),
    },
];
