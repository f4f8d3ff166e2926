#include "privacy/detector/detector.h"

#include "privacy/detector/address_reader.h"
#include "privacy/detector/judgement.h"
#include "privacy/detector/learning.h"
#include <fmt/format.h>

#include <gtest/gtest.h>

#include <future>

namespace vellamor::privacy
{

namespace
{

// "RULE «matched text»" for each match, in order; a combination with its parts.
std::string found_in(std::string_view text)
{
    std::string found;
    for (const auto& [rule, span, parts, is_doubted] : detect(text)) {
        found += fmt::format("{}{} «{}»", found.empty() ? "" : ", ", rule->name, span.of(text));
        for (const Span& part : parts)
            found += fmt::format(" + {}", part.of(text));
    }
    return found;
}

}

// What stands below a head is what it would be behind that word, however much else the table tells.
TEST(Detector, ReadsTablesOfPeople)
{
    const struct {
        std::string_view text;
        std::size_t critical;
    } cases[] = {
        {"Hora | WhatsApp\n9:30 | 312 748 5509\n10:00 | 313 204 1187\n10:30 | 300 551 8264\nTraer analítica "
         "y "
         "ayunas, por favor.",
         3},
        {"Nombre,Móvil\nMaría López Pérez,612345078\nAna Gil Soto,600111292\nJosé Ruiz Sanz,655020391", 6},
        {"Nombre;Móvil;Nota\n\"López Pérez, María\";612345078;\"viene sola; oye mal\"", 2},
        // No table, and nobody's own.
        {"Paciente, familia y equipo: todos cuentan.\nMaría, la jefa de sala, os lo explica el martes.", 0},
        {"Servicio\tTeléfono\nCentralita\t915 620 400\nFarmacia\t915 620 411\nAtención al usuario del "
         "hospital, de ocho a tres",
         0},
    };

    for (const auto& [text, critical] : cases)
        EXPECT_EQ(std::ranges::count(detect(text), PrivacySeverity::CRITICAL, &DetectorMatch::severity),
                  critical)
            << text << "\n"
            << found_in(text);
}

TEST(Detector, WorkedExamples)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"", ""},
        {"   \n ", ""},

        {"Escribe a ana.perez+alta@salud.example.es.", "EMAIL «ana.perez+alta@salud.example.es»"},
        {"12345678Z", "ES_DNI «12345678Z»"},
        {"12.345.678-Z", "ES_DNI «12.345.678-Z»"},
        {"12345678A", "ES_DNI_LETRA_NO_VALIDA «12345678A»"},
        {"DNI: 12345678A", "ES_DNI_ETIQUETADO «12345678A»"},
        {"12345678 A", ""},
        {"X1234567L y Y1234567X", "ES_NIE «X1234567L», ES_NIE «Y1234567X»"},
        {"X1234567A", "ES_NIE_LETRA_NO_VALIDA «X1234567A»"},
        {"X 1234567 A", ""},
        {"NHC: 123456", "MRN «NHC: 123456»"},
        {"Nº de historia clínica AB-12345", "MRN «Nº de historia clínica AB-12345»"},
        {"N.º de historia: 12345", "MRN «N.º de historia: 12345»"},
        {"episodio # 998877", "HOSPITAL_EPISODE_ID «episodio # 998877»"},
        {"colegiada nº 2812345", "PROFESSIONAL_LICENSE «colegiada nº 2812345»"},
        {"en la cama 12B", "BED_ROOM «cama 12B»"},
        {"Tarjeta sanitaria nº: AB 1234567890", "HEALTH_CARD «Tarjeta sanitaria nº: AB 1234567890»"},
        {"CIPA 1234567890", "HEALTH_CARD «CIPA 1234567890»"},
        {"GOPE 850403 123456", "ES_CIP «GOPE 850403 123456»"},
        {"123-45-6789", "US_SSN «123-45-6789»"},
        {"1123-45-6789", ""},
        {"123-45-6789-1", ""},
        {"ES91 2100 0418 4502 0005 1332", "IBAN «ES91 2100 0418 4502 0005 1332»"},
        {"pasaporte nº AAA123456", "PASSPORT «pasaporte nº AAA123456»"},
        {"la matrícula del coche, 1234 BCD", "ES_CAR_PLATE «1234 BCD»"},
        {"1234 BCD", ""},
        {"Tarjeta: 4111 1111 1111 1111 ", "PAYMENT_CARD «4111 1111 1111 1111»"},
        {"Tarjeta: 4111 1111 1111 1112", ""},
        {"4111 1111 1111 1111", ""},

        {"+34 600 123 456", "PHONE_INTL «+34 600 123 456»"},
        {"600 123 456", "PHONE_ES «600 123 456»"},
        {"Tel. 600123456", "PHONE_ES_CONTEXTO «600123456»"},
        {"91 234 56 78", "PHONE_ES «91 234 56 78»"},
        {"85 912 34 56 78", "PHONE_ES «912 34 56 78»"},
        {"600123456", "PHONE_ES_SIN_FORMATO «600123456»"},
        {"600 000 000 habitantes", ""},
        {"600 123 456 ext. 3", "PHONE_ES «600 123 456»"},
        {"DOI 10.1000/600123456", ""},
        {"(555) 123-4567", "PHONE_US «(555) 123-4567»"},

        {"calle de la paz 5", ""},
        {"calle Mayor 5", "ADDRESS_ES «calle Mayor 5»"},
        {"c/ mayor 5", "ADDRESS_ES «c/ mayor 5»"},
        {"Avda. de la Constitución, nº 12 B, 3º C", "ADDRESS_ES «Avda. de la Constitución, nº 12 B, 3º C»"},
        {"Calle 12 B", "ADDRESS_ES «Calle 12 B»"},
        {"Calle Mayor, n.º 5, 4.º D", "ADDRESS_ES «Calle Mayor, n.º 5, 4.º D»"},
        {"Calle Mayor 5, 2º izq.", "ADDRESS_ES «Calle Mayor 5, 2º izq»"},
        {"221 Baker Street, Apt 2", "ADDRESS_EN «221 Baker Street, Apt 2»"},
        {"código postal: 28001", "POSTCODE «código postal: 28001»"},

        {"nacido el 03/04/1985", "BIRTH_DATE «03/04/1985»"},
        {"ingresó el 03/04/2021", "CLINICAL_EVENT_DATE «03/04/2021»"},
        {"03/04/2021", "DATE «03/04/2021»"},
        {"2021-04-03", "DATE «2021-04-03»"},
        {"32/13/2020", ""},
        {"12/31/2020", "DATE «12/31/2020»"},
        {"3 de mayo", ""},
        {"3 de mayo de 2020", "DATE_TEXT «3 de mayo de 2020»"},
        {"alta el 3 de mayo", "CLINICAL_EVENT_DATE «3 de mayo»"},

        {"Paciente de 45 años", "AGE «de 45 años»"},
        {"tiene 45 años", "AGE «45 años»"},
        {"con 45 años", ""},
        {"45 años de seguimiento", ""},
        {"Pacientes, paciente con una media de 45 años", ""},
        {"45 years", ""},
        {"45 years old", "AGE «45 years old»"},
        {"92 años de edad", "AGE_OVER_89 «92 años de edad»"},
        {"Varón, 45 años", "AGE «45 años»"},
        {"Varón, 45 meses", ""},
        {"Paciente de 200 meses", "AGE «de 200 meses»"},
        {"Paciente de 200 años", ""},
        {"edad: 45", "AGE «edad: 45»"},
        {"edad: 45 años de edad", "AGE «45 años de edad»"},

        {"Sr. García", "NAME_TITLE_SINGLE «García»"},
        {"Sra. Ana López", "NAME_TITLE_PRIVATE «Ana López»"},
        {"Remito a M.ª Luz Gil", "NAME_GIVEN_SURNAME «M.ª Luz Gil»"},
        {"D.ª Zoe Gil", "NAME_TITLE_PRIVATE «Zoe Gil»"},
        {"Sr. Hospital Clínico", ""},
        {"Dr. Pérez", "NAME_TITLE_PROFESSIONAL «Pérez»"},
        {"Dr. Pérez et al.", ""},
        {"Dr. Pérez (2019)", ""},
        {"Dra. Ana López, paciente del servicio", "NAME_GIVEN_SURNAME_CLINICAL «Ana López»"},
        {"paciente llamado Ramón", "NAME_PATIENT_CONTEXT «Ramón»"},
        {"La paciente Refiere", ""},
        {"Nombre y apellidos: Zoe O'Brien-Castillo", "NAME_FIELD «Zoe O'Brien-Castillo»"},
        {"se llama Zoe", "NAME_CALLED «Zoe»"},
        {"María López", "NAME_GIVEN_SURNAME «María López»"},
        {"María López, ingresada", "NAME_GIVEN_SURNAME_CLINICAL «María López»"},
        {"Ayer María López, mi vecina", "NAME_GIVEN_SURNAME «María López»"},
        {"Hospital Ramón y Cajal", ""},
        {"En el Hospital Universitario Ramón y Cajal", ""},
        {"Nombre: Ana\nApellidos: García López\nFecha de ingreso: ayer",
         "NAME_FIELD «Ana», NAME_FIELD «García López»"},
        {"Nombre: Zoe Apellidos: Gil Mora", "NAME_FIELD «Zoe», NAME_FIELD «Gil Mora»"},
        {"Paciente:\nZoe Gil Edad: 45", "NAME_FIELD «Zoe Gil», AGE «Edad: 45»"},
        {"Firmado: Dra. Zoe Gil", "NAME_FIELD «Zoe Gil»"},
        {"Sr. Zoilo Gil\nSra. Zoe Mora", "NAME_TITLE_PRIVATE «Zoilo Gil», NAME_TITLE_PRIVATE «Zoe Mora»"},
        {"Centro de Salud Los Olivos\nAna Gil Mora", "NAME_GIVEN_SURNAME «Ana Gil Mora»"},
        {"Servicio de Cardiología\nAna Gil Mora", "NAME_GIVEN_SURNAME «Ana Gil Mora»"},
        {"Ana Gil Mora\nCalle Mayor 5", "NAME_GIVEN_SURNAME «Ana Gil Mora», ADDRESS_ES «Calle Mayor 5»"},
        {"Paciente Zoe Gil\nPasaporte AAA123456",
         "NAME_PATIENT_CONTEXT «Zoe Gil», PASSPORT «Pasaporte AAA123456»"},
        {"CIPA 1234567890 12345678Z", "HEALTH_CARD «CIPA 1234567890», ES_DNI «12345678Z»"},
        {"Tel. +34 600 123 456\nConsulta Dr. Gil",
         "PHONE_ES_CONTEXTO «600 123 456», NAME_TITLE_PROFESSIONAL «Gil»"},
        {"NOMBRE: ZOE GIL EDAD: 45", "NAME_FIELD «ZOE GIL», AGE «EDAD: 45»"},
        {"PACIENTE: GIL MORA, ANA. SEXO: MUJER", "NAME_FIELD «GIL MORA, ANA»"},
        {"Paciente JOSÉ GIL DE LA MORA, HTA", "NAME_PATIENT_CONTEXT «JOSÉ GIL DE LA MORA»"},
        {"Dª ANA GIL", "NAME_TITLE_PRIVATE «ANA GIL»"},
        {"Paciente: EPOC GRAVE", ""},
        {"PACIENTE CON ANA POSITIVOS", ""},
        {"enfermedad de Carlos López", ""},
        {"Juan Pérez y col.", ""},

        {"Varón de 45 años, vecino de Alcalá, ingresó el 03/04/2021.",
         "AGE «de 45 años», QUASI_IDENTIFIERS_3 «de 45 años, vecino de Alcalá, ingresó el 03/04/2021» "
         "+ de 45 años + Alcalá + 03/04/2021, CLINICAL_EVENT_DATE «03/04/2021»"},
        {"El 03/04/2021 cumplió 45 años.", "DATE «03/04/2021», AGE «45 años»"},
        {"Paciente del Hospital General, cama 12.", "BED_ROOM «cama 12»"},
        {"Mujer atendida en el Hospital de la Paz, de profesión maestra.",
         "QUASI_IDENTIFIERS_2 «Hospital de la Paz, de profesión maestra» + Hospital de la Paz + de profesión "
         "maestra"},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, FindsWhatCliniciansWrite)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"Atendimos a Ana Ruiz y Pedro Gómez Soler",
         "NAME_GIVEN_SURNAME_CLINICAL «Ana Ruiz», NAME_GIVEN_SURNAME_CLINICAL «Pedro Gómez Soler»"},
        {"María del Carmen Rodríguez de la Fuente García",
         "NAME_GIVEN_SURNAME «María del Carmen Rodríguez de la Fuente García»"},
        {"GARCÍA LÓPEZ, MARÍA", "NAME_GIVEN_SURNAME «GARCÍA LÓPEZ, MARÍA»"},
        {"Benítez Ocaña, Rigoberto", "NAME_GIVEN_SURNAME «Benítez Ocaña, Rigoberto»"},
        {"Hoy, Xulián García López", "NAME_GIVEN_SURNAME «Xulián García López»"},
        {"vino la señora García", "NAME_TITLE_SINGLE «García»"},
        {"vino don Evelio", "NAME_TITLE_SINGLE «Evelio»"},
        {"Rosalía Cantero reía. Rosalía lloraba. La señora Cantero también.",
         "NAME_GIVEN_SURNAME «Rosalía Cantero», NAME_CALLED «Rosalía», NAME_TITLE_SINGLE «Cantero»"},
        {"ha venido carmen garcia lopez", "NAME_GIVEN_SURNAME «carmen garcia lopez»"},
        {"VALLADARES RUIBAL JOSE", "NAME_GIVEN_SURNAME «VALLADARES RUIBAL JOSE»"},
        {"Operamos a Osayande Omoregie", "NAME_CALLED «Osayande Omoregie»"},
        {"Ana Ruiz\tPedro Gómez", "NAME_GIVEN_SURNAME «Ana Ruiz», NAME_GIVEN_SURNAME «Pedro Gómez»"},

        {"ECG de Natividad Lamela Couto", "NAME_GIVEN_SURNAME_CLINICAL «Natividad Lamela Couto»"},
        {"RM de columna lumbar. Socorro Garmendia.", "NAME_GIVEN_SURNAME_CLINICAL «Socorro Garmendia»"},

        {"NHC nº 458213", "MRN «NHC nº 458213»"},
        {"HC: 458213", "MRN «HC: 458213»"},
        {"Nº Hª Clínica:\n458213", "MRN «Nº Hª Clínica:\n458213»"},
        {"NHC (458213)", "MRN «NHC (458213»"},
        {"Nº SS: 281234567840", "HEALTH_CARD «Nº SS: 281234567840»"},
        {"SIP 1234567", "HEALTH_CARD «SIP 1234567»"},
        {"Afiliación SS 28/10447193/39", "HEALTH_CARD «28/10447193/39»"},
        {"CIP-SNS: BBBBBBBBQR648597", "HEALTH_CARD «CIP-SNS: BBBBBBBBQR648597»"},
        {"DNI 12345678", "ES_DNI_ETIQUETADO «12345678»"},
        {"Paciente\tNHC\nZoe Gil\t458213", "NAME_FIELD «Zoe Gil», MRN «458213»"},

        {"658\u00A0332\u00A0109", "PHONE_ES «658\u00A0332\u00A0109»"},
        {"600123456/601234567", "PHONE_ES_SIN_FORMATO «600123456», PHONE_ES_SIN_FORMATO «601234567»"},

        {"Fec. Nac.: 14/02/1951", "BIRTH_DATE «14/02/1951»"},
        {"F. nac. 14/02/1951", "BIRTH_DATE «14/02/1951»"},
        {"nacido en 1965", "BIRTH_DATE «1965»"},
        {"nació el 9 de enero del 58", "BIRTH_DATE «9 de enero del 58»"},
        {"nacida el 2-VII-1939", "BIRTH_DATE «2-VII-1939»"},

        {"nacida el 17-ago-1952", "BIRTH_DATE «17-ago-1952»"},
        {"nacido en el 68", "BIRTH_DATE «68»"},
        {"nacida en enero del 41", "BIRTH_DATE «enero del 41»"},
        {"nacida en enero, como su madre", ""},
        {"nací el 3 del 5 del 88", "BIRTH_DATE «3 del 5 del 88»"},
        {"El 17 de enero nació", "BIRTH_DATE «17 de enero»"},
        {"mi madre es del 57", "BIRTH_DATE «57»"},
        {"Elvira Urrutia · 1/1/40", "NAME_GIVEN_SURNAME «Elvira Urrutia», BIRTH_DATE «1/1/40»"},

        {"seis cinco cuatro, veintiuno, cero nueve, ochenta y siete",
         "PHONE_ES_CONTEXTO «seis cinco cuatro, veintiuno, cero nueve, ochenta y siete»"},
        {"seiscientos cuatro diez treinta y dos noventa",
         "PHONE_ES_CONTEXTO «seiscientos cuatro diez treinta y dos noventa»"},
        {"uno, dos, tres, cuatro, cinco y seis", ""},
        {"ana.perez (arroba) correo punto es", "EMAIL «ana.perez (arroba) correo punto es»"},
        {"el caso 2022-0351", "HOSPITAL_EPISODE_ID «caso 2022-0351»"},
        {"el caso 2021/2022", ""},
        {"CURP TERX770314MPLCMC08", "CURP «TERX770314MPLCMC08»"},
        {"con matrícula M-4471-TZ", "ES_CAR_PLATE «M-4471-TZ»"},
        {"Benítez Ocaña, Ihintzane", "NAME_GIVEN_SURNAME «Benítez Ocaña, Ihintzane»"},
        {"La única veterinaria de Sedano",
         "QUASI_IDENTIFIERS_3 «única veterinaria de Sedano» + única veterinaria + Sedano"},
        {"El único médico de España", ""},

        {"Me cuesta dormir. Tomo 2 pastillas", ""},
        {"En el Camino de Santiago vi 3 cosas", ""},
        {"Vivo en Alonso Cano 88, tercero izquierda", "ADDRESS_ES «Alonso Cano 88, tercero izquierda»"},
        {"Carrer de Balmes 112", "ADDRESS_ES «Carrer de Balmes 112»"},
        {"Gran Vía 41", "ADDRESS_ES «Gran Vía 41»"},
        {"Calle Mayor 5, 2º izda., Tafalla", "ADDRESS_ES «Calle Mayor 5, 2º izda., Tafalla»"},
        {"Pº de la Castellana 187, 4º D, 28046 Madrid",
         "ADDRESS_ES «Pº de la Castellana 187, 4º D, 28046 Madrid»"},
        {"ClinicalTrials 2021", ""},
        {"a las 10:22:31.12345678Z", ""},
        {"a las 10:22:12.345678Z", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, KnowsOtherCountries)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"Cédula: 1.036.654.218", "NATIONAL_ID «1.036.654.218»"},
        {"La cédula de mi mamá es 24.328.119", "NATIONAL_ID «24.328.119»"},
        {"C.I.: V-4.512.887", "NATIONAL_ID «V-4.512.887»"},
        {"RUT: 15.512.887-K", "NATIONAL_ID «15.512.887-K»"},
        {"CUI 2547 81903 0101", "NATIONAL_ID «2547 81903 0101»"},
        {"me da 18.442.907-1 de corrido", "NATIONAL_ID «18.442.907-1»"},
        {"DPI de ella: 2287 41960 0507", "NATIONAL_ID «2287 41960 0507»"},
        {"carnet plastificado, 2890116 CB", "NATIONAL_ID «2890116 CB»"},
        {"+56 9 8140 2276", "PHONE_INTL «+56 9 8140 2276»"},
        {"al 312 555 0184", "PHONE_US «312 555 0184»"},
        {"Ficha clínica: 118.402", "MRN «Ficha clínica: 118.402»"},
        {"HC en papel nº 5643", "MRN «HC en papel nº 5643»"},
        {"Afiliado nº 2-27884512/00", "HEALTH_CARD «Afiliado nº 2-27884512/00»"},
        {"Celular: 312 448 9071", "PHONE_ES_CONTEXTO «312 448 9071»"},
        {"Cra 12 # 24-51, apto 502", "ADDRESS_ES «Cra 12 # 24-51, apto 502»"},
        {"Carrera 70 # 44B-21, Medellín.", "ADDRESS_ES «Carrera 70 # 44B-21, Medellín»"},
        {"Privada Jacarandas 118", "ADDRESS_ES «Privada Jacarandas 118»"},
        {"Mz. F Lt. 12", "ADDRESS_ES «Mz. F Lt. 12»"},
        {"Vive en la calle Ana López 5", "ADDRESS_ES «calle Ana López 5»"},
        {"Vive en Los Aromos 455", "ADDRESS_ES «Los Aromos 455»"},
        {"Vive en el albergue de la calle Zorroaga 9", "ADDRESS_ES «el albergue de la calle Zorroaga 9»"},
        {"Joaquín Requena 1847, apto. 302", "ADDRESS_ES «Joaquín Requena 1847, apto. 302»"},
        {"CLABE 072 320 00417 882 1936", "IBAN «072 320 00417 882 1936»"},

        {"Cédula profesional 8841207", ""},
        {"Vive en Madrid 3 meses al año", ""},
        {"La Cra 7 con 72", ""},
        {"Costó 1.036.654.218 pesos", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, FindsNumbersAndDaysAsTheyAreSaid)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"cédula cuatro millones ciento ochenta y siete mil doscientos seis",
         "ES_DNI_ETIQUETADO «cuatro millones ciento ochenta y siete mil doscientos seis»"},
        {"cédula 4 guion 188 guion 902", "ES_DNI_ETIQUETADO «4 guion 188 guion 902»"},
        {"la curp es equis i erre jota dieciséis doce doce hache",
         "NATIONAL_ID «equis i erre jota dieciséis doce doce hache»"},
        {"el celular es dos veintidós cinco cincuenta y cinco cero uno noventa y tres",
         "PHONE_ES_CONTEXTO «dos veintidós cinco cincuenta y cinco cero uno noventa y tres»"},
        {"nueve, ochenta y uno, treinta, cero cuatro, sesenta y dos",
         "PHONE_ES_CONTEXTO «nueve, ochenta y uno, treinta, cero cuatro, sesenta y dos»"},
        {"el correo es ane, punto, lasa, arroba, correo, punto, es",
         "EMAIL «ane, punto, lasa, arroba, correo, punto, es»"},
        {"nació el día de la Candelaria del 51", "BIRTH_DATE «el día de la Candelaria del 51»"},
        {"nacida la víspera de Reyes del cuarenta y siete",
         "BIRTH_DATE «la víspera de Reyes del cuarenta y siete»"},
        {"cumplió cien años el 12 de octubre", "BIRTH_DATE «12 de octubre»"},
        {"Hoy, 8 de julio, cumples 80", "BIRTH_DATE «8 de julio»"},
        {"nació el día de San Valentín", "BIRTH_DATE «el día de San Valentín»"},
        {"el día de la Candelaria del 51 nací yo", "BIRTH_DATE «el día de la Candelaria del 51»"},
        {"cumple doce el 6 de agosto", "BIRTH_DATE «6 de agosto»"},
        {"nació el 4 de marzo de 2024 a las 4:12 a. m.", "BIRTH_DATE «4 de marzo de 2024 a las 4:12 a. m.»"},
        {"el marcapasos, serie PJN 604118 H", "NUMBER_JUDGED «PJN 604118 H»"},

        {"la historia de ciento veinte mil trescientas personas", ""},
        {"ganamos tres a uno, cuatro a dos y cinco a cero", ""},
        {"nació el seis de agosto de mil ochocientos ochenta", ""},
        {"nacida el 31 de febrero de 1970", ""},
        {"la fundación, CUIT 30-70708853-7", ""},
        {"mi carné de colegiada (26/02417)", ""},
        {"pon, por ejemplo, 12345678Z", ""},
        {"con DNI 00000001", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, AsksOfWhateverHasADigit)
{
    const std::string_view text =
        "La 4-07 es Dariela, de la cuna 12, nacida el 11 de junio; su expediente acaba "
        "en cuatro cuatro siete, raya, be. Firma como rocio_valv_88.";
    std::vector<std::string> rows;
    for (const Asked& asked : asked_rows(text))
        rows.emplace_back(asked.span.of(text));
    EXPECT_EQ(fmt::format("{}", fmt::join(rows, "; ")),
              "4-07; 12; 11 de junio; rocio_valv_88; cuatro cuatro siete, raya, be");
}

// Where neither a street nor a number tells it. Whose home it is, is judged afterwards.
TEST(Detector, ReadsTheWayToAHome)
{
    const struct {
        std::string_view text;
        std::string_view way;
    } cases[] = {
        {"Vive encima de la panadería de la plaza de Alpedrete, y canta.",
         "encima de la panadería de la plaza de Alpedrete"},
        {"vive sola en la última casa del camino del molino.", "la última casa del camino del molino"},
        {"Es la casa que hace esquina con el lavadero, la del balcón azul. No hay timbre.",
         "la casa que hace esquina con el lavadero, la del balcón azul"},
        {"Para llegar: pasado el puente, segunda tranquera. Ojo con el perro.",
         "pasado el puente, segunda tranquera"},
        {"viven arriba del molino viejo y ella dice que no", "arriba del molino viejo"},
        {"Comunidad: aldea El Carrizal, última casa antes del vado.",
         "aldea El Carrizal, última casa antes del vado"},
        {"a doscientos metros norte de la iglesia", "doscientos metros norte de la iglesia"},

        {"Vive en la casa de su madre.", ""},
        {"Vivimos junto al mar.", ""},
        {"Entrad por la puerta de atrás.", ""},
        {"Ponlo encima de la mesa, al lado del libro.", ""},
        {"La piel es la puerta de entrada.", ""},
    };

    for (const auto& [text, way] : cases) {
        std::string read;
        for (const Span& span : read_ways(text, read_address_tokens(text)))
            read += span.of(text);
        EXPECT_EQ(read, way) << text;
    }
}

// In whatever words the way there is told.
TEST(Detector, HidesTheWayToAPatientsHome)
{
    const struct {
        std::string_view text;
        std::string_view end;
    } cases[] = {
        {"El martes curé a Eutimio Barrado, de 86 años, que no sale de casa desde la operación. La suya es "
         "la que está sola, subiendo a la ermita, con una parabólica oxidada en el tejado.",
         "subiendo a la ermita, con una parabólica oxidada"},
        {"Mañana hay que llevar el oxígeno a Ofelia Castro, de 79 años. Es la última bajando a la playa, la "
         "que tiene la higuera delante, y el perro no hace nada.",
         "bajando a la playa, la que tiene la higuera"},
    };

    for (const auto& [text, end] : cases) {
        const std::size_t start = text.find(end);
        EXPECT_TRUE(std::ranges::any_of(detect(text), [&](const DetectorMatch& match) {
            return match.rule->category == PrivacyCategory::ADDRESS &&
                   match.span.contains({start, start + end.size()});
        })) << found_in(text);
    }
}

TEST(Detector, FindsNamesWithoutCapitals)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"paciente irene valdeolivas", "NAME_PATIENT_CONTEXT «irene valdeolivas»"},
        {"se llama milagros carbonell", "NAME_CALLED «milagros carbonell»"},
        {"ha venido rosario garcía", "NAME_CALLED «rosario garcía»"},
        {"la sra dominguez pacheco no quiere", "NAME_TITLE_PRIVATE «dominguez pacheco»"},
        {"la señora quiñones no quiere", "NAME_TITLE_SINGLE «quiñones»"},
        {"se llama soledad no deseada", ""},
        {"rosario de preguntas", ""},
        {"en julio y en marina", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, CallsNoWolf)
{
    for (const std::string_view text : {
             "Según Ramón Estruch, los pacientes que caminan viven más.",
             "Edward Jenner vacunó a un niño.",
             "Nombre: TAC",
             "El síndrome de Guillain-Barré y la enfermedad de Carlos López.",
             "Estruch R, García López M. Dieta y pacientes. 2018.",
             "Dolores de cabeza en la consulta.",
             "El Hospital Universitario Gregorio Marañón abre una consulta.",
             "El Hospital Dr. Sótero del Río y el Centro de Salud Doctor Cirajas",
             "Sonda de Foley",
             "Jefferson T. Physical interventions. 2023;1:2.",
             "Isidro-Urdaci A. et al.",
             "Consultado el 04/02/2024",
             "La NOM-004-SSA3-2012 dice qué debe llevar el expediente clínico en México y cuánto se guarda.",
             "Avisa a la agencia de medicamentos: 91 822 59 97.",
             "La línea es gratis, llama al 0800-222-5462.",
             "Ensayo\nPersonas\nRiesgo\nA\n12 000\n0,92\nRiesgo de infarto frente a placebo",
         })
        for (const DetectorMatch& match : detect(text))
            EXPECT_EQ(match.severity(), PrivacySeverity::LOW) << text;
}

TEST(Detector, ReadsEverySpelling)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"Vino Mar&iacute;a L&oacute;pez ayer", "NAME_GIVEN_SURNAME «Mar&iacute;a L&oacute;pez»"},
        {"ana.perez&#64;correo.es y ana&#x40;correo&period;es",
         "EMAIL «ana.perez&#64;correo.es», EMAIL «ana&#x40;correo&period;es»"},
        {"tel.&nbsp;600&nbsp;123&nbsp;456", "PHONE_ES_CONTEXTO «600&nbsp;123&nbsp;456»"},
        {"AT&T; &foo; &#; &#xZZ; &#99999999; & 12345678Z &", "ES_DNI «12345678Z»"},

        {"ana＠correo．es", "EMAIL «ana＠correo．es»"},
        {"¡DNI １２３４５６７８Ｚ!", "ES_DNI «１２３４５６７８Ｚ»"},
        {"Vino 𝗠𝗮𝗿𝗶́𝗮 𝗟𝗼́𝗽𝗲𝘇 ayer", "NAME_GIVEN_SURNAME «𝗠𝗮𝗿𝗶́𝗮 𝗟𝗼́𝗽𝗲𝘇»"},
        {"Vino Joseﬁna López", "NAME_GIVEN_SURNAME «Joseﬁna López»"},
        {"Tel. 6️⃣0️⃣0️⃣1️⃣2️⃣3️⃣4️⃣5️⃣6️⃣",
         "PHONE_ES_CONTEXTO «6️⃣0️⃣0️⃣1️⃣2️⃣3️⃣4️⃣5️⃣6️⃣»"},

        {"1 2 3 4 5 6 7 8 Z", "ES_DNI «1 2 3 4 5 6 7 8 Z»"},
        {"1.2.3.4.5.6.7.8.Z", "ES_DNI «1.2.3.4.5.6.7.8.Z»"},
        {"1-2-3-4-5-6-7-8-Z", "ES_DNI «1-2-3-4-5-6-7-8-Z»"},
        {"12 345 678 Z y 12 34 56 78 Z", "ES_DNI «12 345 678 Z», ES_DNI «12 34 56 78 Z»"},
        {"X 1 2 3 4 5 6 7 L", "ES_NIE «X 1 2 3 4 5 6 7 L»"},
        {"6 1 2 3 4 5 6 7 8", "PHONE_ES_SIN_FORMATO «6 1 2 3 4 5 6 7 8»"},
        {"Tel.: 6.1.2.3.4.5.6.7.8.", "PHONE_ES_CONTEXTO «6.1.2.3.4.5.6.7.8»"},
        {"móvil +34 6 - 1 - 2 - 3 - 4 - 5 - 6 - 7 - 8",
         "PHONE_ES_CONTEXTO «+34 6 - 1 - 2 - 3 - 4 - 5 - 6 - 7 - 8»"},
        {"NHC: 4 5 8 2 1 3", "MRN «NHC: 4 5 8 2 1 3»"},

        {"Móvil: 6 12 34 56 78", "PHONE_ES_CONTEXTO «6 12 34 56 78»"},
        {"Llamar al (612)  345  678", "PHONE_ES_CONTEXTO «(612)  345  678»"},
        {"mi teléfono: 612 345\n678", "PHONE_ES_CONTEXTO «612 345\n678»"},
        {"Tel. 612345678\n912345678", "PHONE_ES_CONTEXTO «612345678», PHONE_ES_CONTEXTO «912345678»"},
        {"https://wa.me/34600123456", "PHONE_INTL «wa.me/34600123456»"},
        {"ana.perez @ correo.es, ana(a)correo.es, ana[at]correo[dot]es, ana%40correo.es",
         "EMAIL «ana.perez @ correo.es», EMAIL «ana(a)correo.es», EMAIL «ana[at]correo[dot]es», "
         "EMAIL «ana%40correo.es»"},
        {"es91-2100-0418-4502-0005-1332", "IBAN «es91-2100-0418-4502-0005-1332»"},
        {"nacido el tres de abril de 1985", "BIRTH_DATE «tres de abril de 1985»"},
        {"Vino **María** <b>López</b> ayer", "NAME_GIVEN_SURNAME «María** <b>López»"},
        {"DNI **12345678**Z", "ES_DNI «12345678**Z»"},

        {"1 2 3 4 5", ""},
        {"Llamar el 9-12-2024 10:30", "DATE «9-12-2024»"},
        {"Gracias a @clinica.es", ""},
        {"la vitamina (a) retinol.es", ""},
        {"Contacto cada 7 12 24 48 72 horas", ""},
        {"1 2 3 4 5\n6 7 8 9 10\n11 12 13 14 15", ""},
        {"a ** b, x < y, <i", ""},
        {"1 2 3 4 5 6 7 8 9 10 11 12", ""},
        {"6 7 8 9 10 11 12 13 14 15", ""},
        {"1 2 3 4 5 6 7 8 y 9", ""},
        {"9 8 7 6 5 4 3 2 1, ¡despegue!", ""},
        {"Puntuaciones: 7 8 9 6 5 7 8 9 6", ""},
        {"Café\t7\t8\t9\t6\t5\t7\t8\t9\t6", ""},
        {"Antes 7 8 9 6 5 7 8 9 6\nLuego 8 8 9 7 6 8 8 9 7", ""},
        {"1. Pan\n2. Leche\n3. Huevos\n4. 6 manzanas\n5. 7 peras", ""},
        {"Ganó 6-4 7-5 3-6 6-2", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

// These are long enough to be judged by all that stands around. A text goes to an AI unless something
// critical is in it.
TEST(Detector, StopsTextsWithLabelledData)
{
    for (const std::string_view text : {
             "Guion: empezamos con el caso de Pilar Echarri, que llegó al centro de salud un lunes.",
             "Paciente: Zoe Gil Mora, que ha venido por un resfriado y se ha marchado a casa.",
             "La paciente de la 3 sigue con fiebre. Avisad a su hija en el 943 28 17 65 si empeora.",
             "Le dejé recado anoche. Si no, probad en el 947 22 18 35, que es el teléfono de la hermana.",
             "Curas a domicilio, úlcera en el talón. Teléfono: 947 22 18 35. Le duele mucho, id con tiempo.",
             "Para la ambulancia de las ocho, que no se os pase. Dir.: C/ Olmo 7, bajo. Fijo: 947 22 18 35",
             "Dirección: Calle Mayor 5, 2.º A. Hay que llevar la silla de ruedas antes del lunes.",
             "Domicilio: Calle Mayor 5, 2.º A. Hay que llevarle la silla de ruedas antes del lunes.",
             "NHC 458213, constantes normales, sin fiebre, come bien y quiere irse ya a casa.",
             "Historia clínica podológica n.º 7314: uña encarnada por segunda vez, se le hace espiculotomía.",
             "Pcte con nº ficha 2281, caries en la pieza 36, se le da presupuesto y se lo piensa en casa.",
             "El curso de verano tiene diez plazas; el DNI del profesor es 12345678Z y no cambia.",
         })
        EXPECT_TRUE(std::ranges::any_of(detect(text), [](const DetectorMatch& match) {
            return match.severity() == PrivacySeverity::CRITICAL;
        })) << text;
}

// Whom speakers write to is no patient.
TEST(Detector, KnowsWhoseAnAddressIs)
{
    EXPECT_EQ(found_in("Los ponentes del congreso enviarán sus diapositivas antes del jueves a "
                       "ana.perez.gil@correo.example, por favor."),
              "");
    EXPECT_EQ(found_in("La paciente quiere que le mandemos el informe de la biopsia a "
                       "ana.perez.gil@correo.example, por favor."),
              "EMAIL «ana.perez.gil@correo.example»");
}

// The prose around a patient must not outvote her.
TEST(Detector, StopsLongTextsForThePatientInThem)
{
    const std::string prose =
        "La tensión alta no duele, y por eso tanta gente la tiene sin saberlo. Mídela sentado, con el brazo "
        "apoyado y sin haber tomado café. Si sale alta dos días seguidos, pide cita y lleva apuntadas las "
        "cifras. Quitar el salero de la mesa ayuda, y andar media hora cada tarde también.\n\n"
        "Willem Einthoven registró el primer electrocardiograma con los pies en cubos de agua salada. En el "
        "congreso de este año, la cardióloga Marta Villalba explicó por qué seguimos usando su invento. "
        "Gracias a Teo y a Rosa, que han preparado las láminas de este capítulo.\n\n";
    const auto stops = [](std::string_view text) {
        return std::ranges::any_of(detect(text), [](const DetectorMatch& match) {
            return match.severity() == PrivacySeverity::CRITICAL;
        });
    };
    EXPECT_FALSE(stops(prose + prose));
    EXPECT_TRUE(stops(prose +
                      "\"Me llamo Teodoro Bustamante Ríos, me operaron de la vesícula y el cirujano me "
                      "dibujó en un papel lo que iba a hacer.\""));
    // Of somebody in a tale
    EXPECT_FALSE(stops(prose + "Había una vez una niña llamada Martina Nubes que tenía que operarse."));

    // What goes to an AI stands behind a long instruction, and whoever is named in it is offered to be
    // hidden.
    EXPECT_TRUE(std::ranges::any_of(detect(prose + "Mi vecina Carmen Ortega dejó la sal."),
                                    [](const DetectorMatch& match) {
                                        return match.rule->category == PrivacyCategory::PERSON_NAME &&
                                               match.severity() == PrivacySeverity::MEDIUM;
                                    }));
    // One sentence is enough.
    for (const std::string sentence :
         {"El mes pasado atendí a Carmen Ruiz, de 72 años, vecina de Getafe.",
          "Ayer vino a la consulta Tomás Valdivieso, que lleva dos años con insulina.",
          "Me acuerdo de Emiliano, un pastor de 81 años al que operamos de la cadera."})
        EXPECT_TRUE(stops(prose + sentence + "\n\n" + prose)) << sentence;
}

// Once somebody is known, whatever else the text calls her is hidden too.
TEST(Detector, KnowsPeopleByWhateverTheyAreCalled)
{
    const struct {
        std::string_view text;
        std::string_view called;
    } cases[] = {
        {"La paciente, Purificación Aguado, de 58 años, ingresó el lunes. Desde entonces Puri no duerme.",
         "Puri"},
        {"Me llamo Eloy Perales Manzano y me operaron de la pierna en el hospital.\n\n"
         "Eloy Perales\nPresidente de la Comunidad de Regantes",
         "Eloy Perales"},
        {"La paciente, Rosa Vidal, de 81 años, vive sola. La cuida su vecina, Amparo la del Estanco.",
         "Amparo la del Estanco"},
        {"La paciente, Rosa Vidal, de 81 años, no oye. Hablad con su marido, Casto, que viene a las dos.",
         "Casto"},
        {"El paciente, Lorién Gil Ruiz, de 19 años, ingresó en marzo. Lo cuenta él mismo en @lorien_y_punto.",
         "@lorien_y_punto"},
        {"tenía una úlcera y se llamaba dositeo lamas y lo curamos en su casa y a dositeo le fue bien",
         "dositeo"},
        {"Pacientes para la excursión:\n1. Fermina Otero. Con su tortuga.\n2. Tadeo Luján. El alto.\n"
         "3. Iván Gil Ruiz. Se marea.\n4. Mar Iglesias Prado. No es un sitio.",
         "Mar Iglesias Prado"},
    };

    for (const auto& [text, called] : cases) {
        const Matches found = detect(text);
        const std::size_t last = text.rfind(called);
        EXPECT_TRUE(std::ranges::any_of(found, [&](const DetectorMatch& match) {
            return match.span.contains({last, last + called.size()}) &&
                   match.severity() >= PrivacySeverity::MEDIUM;
        })) << found_in(text);
    }
}

// A window that would begin within the first character once kept the search at the same place for ever.
TEST(Detector, ComesToAnEndWhereverTheTextBegins)
{
    for (std::size_t length = 30; length < 50; ++length)
        EXPECT_FALSE(detect("¿" + std::string(length, 'a') + " nació el 9 de enero del 58?").empty());
}

TEST(Detector, ReadsAddressesInWhateverOrder)
{
    const struct {
        std::string_view text;
        std::string_view address;
    } cases[] = {
        {"La recogen en el portal 14 de la calle Estafeta.", "portal 14 de la calle Estafeta"},
        {"Vive en el 4 de la plaza del Mercado, bajo derecha.", "4 de la plaza del Mercado, bajo derecha"},
        {"vive en la calle de los curtidores en el número treinta y dos",
         "calle de los curtidores en el número treinta y dos"},
        {"Manuel Azaña 40, 5º 3ª", "Manuel Azaña 40, 5º 3ª"},
        {"Kale Nagusia 27, 2. ezkerra", "Kale Nagusia 27, 2. ezkerra"},
        {"Urb. Las Lomas, bloque 7, portal B, 1º D", "Urb. Las Lomas, bloque 7, portal B, 1º D"},
        {"Bolívar 12-34 y Sucre, segundo piso", "Bolívar 12-34 y Sucre, segundo piso"},
        {"Calle 127 Bis No. 19-63, apto 502", "Calle 127 Bis No. 19-63, apto 502"},
        {"calle 62 #418 x 45 y 47", "calle 62 #418 x 45 y 47"},
        {"Tablas: calle Mayor 12,5 y Apolo 13.", ""},
        {"Me cuesta dormir 4 horas; en el camino vi 3 cosas.", ""},
    };

    for (const auto& [text, address] : cases)
        EXPECT_EQ(found_in(text), address.empty() ? "" : fmt::format("ADDRESS_ES «{}»", address)) << text;
}

TEST(Detector, ReadsNumbersAsPeopleWriteAndSayThem)
{
    const struct {
        std::string_view text;
        std::string_view found;
    } cases[] = {
        {"móvil del padre: 6 88 41 20 73", "PHONE_ES_CONTEXTO «6 88 41 20 73»"},
        {"tlf de casa 91 8 45 32 10", "PHONE_ES_CONTEXTO «91 8 45 32 10»"},
        {"NHC 209 447", "MRN «NHC 209 447»"},
        {"el NHC es el 209447", "MRN «NHC es el 209447»"},
        {"H.C. 209-447", "MRN «H.C. 209-447»"},
        {"CUIL 27 28456123 4", "NATIONAL_ID «27 28456123 4»"},
        {"20-12345678-6", "NATIONAL_ID «20-12345678-6»"},
        {"20-12345678-7", ""},
        {"RFC GOMC850712QX3", "NATIONAL_ID «GOMC850712QX3»"},
        {"DNI: 12345\n678Z", "ES_DNI_ETIQUETADO «12345\n678Z»"},
        {"su dni es el cuarenta y cuatro dieciocho noventa y seis cero dos erre",
         "ES_DNI_ETIQUETADO «cuarenta y cuatro dieciocho noventa y seis cero dos erre»"},
        {"cuarenta y cuatro, dieciocho, noventa y seis, cero dos", ""},
        {"a marta guion bajo gil setenta y dos arroba correo punto es",
         "EMAIL «marta guion bajo gil setenta y dos arroba correo punto es»"},
        {"apellido bongiovanni", "NAME_CALLED «bongiovanni»"},
        {"apellidos compuestos", ""},
        {"vive en la calle Arenal, encima de la farmacia, en el número 12",
         "ADDRESS_ES «calle Arenal, encima de la farmacia, en el número 12»"},
        {"Monta el clip A7_0123456.MOV y luego el C0021.MP4, que está mejor de luz y de sonido.", ""},
    };

    for (const auto& [text, found] : cases)
        EXPECT_EQ(found_in(text), found) << text;
}

TEST(Detector, StopsNoTextForWhoIsSaidToBeInvented)
{
    std::string critical;
    for (const DetectorMatch& match : detect("Os presento a Pepa Gil, un personaje inventado, de 70 años, "
                                             "con diabetes. Pepa vive en la calle "
                                             "Mayor 5 y su DNI es 48721934E."))
        critical += match.severity() == PrivacySeverity::CRITICAL ? std::string(match.rule->name) + " " : "";
    EXPECT_EQ(critical, "ADDRESS_ES ES_DNI ");
}

// As doctors do when they tell of somebody.
TEST(Detector, StopsNoTextForANameThatWasChanged)
{
    for (const std::string_view text : {
             "Vamos a llamarla Ana, aunque no se llama así. Ana vino en marzo con una tos de dos meses.",
             "Rosa (nombre cambiado) tiene 34 años y supo por un análisis que tenía diabetes.",
             "La paciente, a la que llamaremos Julia, ingresó un lunes con fiebre y dolor en el costado.",
             "Le pongo Fructuoso porque me hace gracia. Fructuoso se tomaba el antibiótico a medias.",
             "Caso ficticio. Ana García, 40 años, asmática, consulta por tos nocturna. ¿Qué harías?",
         })
        EXPECT_TRUE(std::ranges::none_of(detect(text), [](const DetectorMatch& match) {
            return match.severity() == PrivacySeverity::CRITICAL;
        })) << text;
}

TEST(Detector, LeavesNumbersThatIdentifyNobody)
{
    EXPECT_EQ(
        found_in("La tensión era 140/90, según PMID 31535829, PMC6953743, ISSN 0140-6736, ISBN "
                 "978-84-9113-456-2, NCT04280705 y doi:10.1056/NEJMoa1812389, en el curso 2025/2026, "
                 "con la Ley 41/2002 y 103.388 participantes; más en https://www.ejemplo.es/a/118273645"),
        "");
}

TEST(Detector, KnowsLettersWhoseAccentsStandApart)
{
    EXPECT_EQ(found_in("Se llama Ine\u0301s Marti\u0301n y tiene 45 an\u0303os."),
              "NAME_CALLED «Ine\u0301s Marti\u0301n», AGE «45 an\u0303os»");
    EXPECT_EQ(found_in("\xFF\xC3 Ine\u0301s Marti\u0301n\xFF"),
              "NAME_GIVEN_SURNAME «Ine\u0301s Marti\u0301n»");
}

TEST(Detector, ReadsWhatPeopleRead)
{
    // Out of PDF files and pages of the web.
    EXPECT_EQ(found_in("Paciente: Ma\u00ADría Ló\u00ADpez, DNI 1234\u200B5678Z"),
              "NAME_FIELD «Ma\u00ADría Ló\u00ADpez», ES_DNI «1234\u200B5678Z»");
    EXPECT_EQ(found_in("Gracias a mi paciente #MaríaLópezRuiz"),
              "NAME_GIVEN_SURNAME_CLINICAL «MaríaLópezRuiz»");
    EXPECT_EQ(found_in("#DíaMundialDeLaDiabetes #SaludMental #HospitalLaPaz"), "");
    EXPECT_EQ(found_in("informe_12345678Z_2025"), "ES_DNI «12345678Z»");
    EXPECT_EQ(found_in("DNI: 12 345 678 Z"), "ES_DNI «12 345 678 Z»");
}

TEST(Detector, ServesManyThreadsAtOnce)
{
    const std::string text = "Paciente María López, NHC 123456, nacida el 03/04/1985, tel. 600 123 456. ";
    std::vector<std::future<std::string>> results;
    for (int thread = 0; thread < 4; ++thread)
        results.push_back(std::async(std::launch::async, [&] {
            std::string found;
            for (int round = 0; round < 50; ++round)
                found = found_in(text);
            return found;
        }));
    for (auto& result : results)
        EXPECT_EQ(result.get(), found_in(text));
}

TEST(Detector, FinishesOnAnyText)
{
    const std::pair<std::string_view, std::string_view> texts[] = {
        {"NHC", " "}, {"calle", " "}, {"a@", "a."}, {"Paciente del Hospital", " de la"},
        {"", "a."},   {"", "1"}};
    for (const auto& [start, unit] : texts) {
        std::string text(start);
        while (text.size() < 200'000)
            text += unit;
        EXPECT_EQ(found_in(text), "") << start << unit;
    }
}

TEST(Detector, JudgesByWhatWasLearnedFromItsTextsAndRules)
{
    EXPECT_TRUE(learned_clues().starts_with(lesson_of(read_marked_texts()).name()))
        << "The texts, or the rules that find data in them, have changed. Run ./dev learn and commit what it "
           "writes.";
}

}
