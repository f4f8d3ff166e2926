import type { ComponentType } from "react";
import type { IconName } from "../../kit/icons";
import { settingsParts } from "../../labels/places";
import { Capabilities } from "./Capabilities";
import { Cloud } from "./Cloud";
import { Diagnostics } from "./Diagnostics";
import { Licenses } from "./Licenses";
import { Privacy } from "./Privacy";
import { Providers } from "./Providers";
import { Shortcuts } from "./Shortcuts";
import { Storage } from "./Storage";
import { Transcription } from "./Transcription";

type Section = { slug: string; label: string; icon: IconName; lead?: string; Body: ComponentType };

export const sections: Section[] = [
    { slug: "cloud", ...settingsParts.cloud, Body: Cloud },
    {
        slug: "modelos",
        ...settingsParts.modelos,
        lead: "Por defecto la transcripción se hace en la nube: el audio de la grabación se envía al servicio de Vellamor. También puedes hacerla en tu equipo, sin conexión, con un modelo que descargas una vez.",
        Body: Transcription,
    },
    {
        slug: "privacidad",
        ...settingsParts.privacidad,
        lead: "Vellamor usa servicios en la nube para generar texto y consulta fuentes bibliográficas. Aquí ves a qué destinos se conecta, qué permisos has dado y qué ha salido, y puedes desconectarlo todo.",
        Body: Privacy,
    },
    {
        slug: "proveedores",
        ...settingsParts.proveedores,
        lead: "Ajuste avanzado: Vellamor Cloud es el modo normal y no necesita nada de esta pantalla. Aquí puedes usar tu propia clave de Anthropic, Mistral o de otro servicio compatible con OpenAI para algunas tareas. Con estos proveedores el texto va directamente a su servicio, con tu cuenta y sus condiciones, y Vellamor te pide permiso en cada envío salvo que autorices una tarea en un proyecto.",
        Body: Providers,
    },
    { slug: "capacidades", ...settingsParts.capacidades, Body: Capabilities },
    { slug: "atajos", ...settingsParts.atajos, Body: Shortcuts },
    { slug: "almacenamiento", ...settingsParts.almacenamiento, Body: Storage },
    {
        slug: "licencias",
        ...settingsParts.licencias,
        lead: "Vellamor se apoya en el trabajo de otros. Aquí están las licencias de las tipografías, herramientas y bibliotecas que vienen con el programa.",
        Body: Licenses,
    },
    { slug: "diagnostico", ...settingsParts.diagnostico, Body: Diagnostics },
];
