#include "library/areas/specialties.h"

#include "library/matching.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

struct Entry {
    Specialty specialty;
    // What people also call it.
    std::vector<std::string> aliases;
    // The label and the aliases, as they are compared.
    std::vector<std::string> names = {};
};

std::vector<Entry> read_catalogue()
{
    std::vector<Entry> entries = {
        {{"alergologia", "Alergología", {"Hypersensitivity", "Allergy and Immunology"}},
         {"alergia", "alergias"}},
        {{"anatomia-patologica",
          "Anatomía patológica",
          {"Pathology, Surgical", "Pathology, Clinical", "Pathology"}},
         {"patologia", "patologo", "patologa"}},
        {{"anestesiologia",
          "Anestesiología y reanimación",
          {"Anesthesia", "Perioperative Care", "Anesthesiology"}},
         {"anestesia", "anestesiologia", "anestesista"}},
        {{"angiologia",
          "Angiología y cirugía vascular",
          {"Vascular Diseases", "Vascular Surgical Procedures"}},
         {"angiologia", "cirugia vascular"}},
        {{"aparato-digestivo",
          "Aparato digestivo",
          {"Digestive System Diseases", "Gastrointestinal Diseases", "Gastroenterology"}},
         {"digestivo", "gastroenterologia", "hepatologia"}},
        {{"cardiologia", "Cardiología", {"Cardiovascular Diseases", "Heart Diseases", "Cardiology"}},
         {"cardio", "corazon"}},
        {{"cirugia-cardiovascular",
          "Cirugía cardiovascular",
          {"Cardiac Surgical Procedures", "Cardiovascular Surgical Procedures"}},
         {"cirugia cardiaca"}},
        {{"cirugia-general",
          "Cirugía general y del aparato digestivo",
          {"Digestive System Surgical Procedures", "General Surgery"}},
         {"cirugia", "cirugia general", "cirugia digestiva"}},
        {{"cirugia-maxilofacial",
          "Cirugía oral y maxilofacial",
          {"Oral Surgical Procedures", "Maxillofacial Injuries", "Surgery, Oral"}},
         {"cirugia maxilofacial", "cirugia oral"}},
        {{"traumatologia",
          "Cirugía ortopédica y traumatología",
          {"Orthopedic Procedures", "Fractures, Bone", "Orthopedics"}},
         {"traumatologia", "ortopedia", "trauma"}},
        {{"cirugia-plastica",
          "Cirugía plástica, estética y reparadora",
          {"Surgery, Plastic", "Cosmetic Techniques"}},
         {"cirugia plastica", "cirugia estetica"}},
        {{"cirugia-toracica", "Cirugía torácica", {"Thoracic Surgical Procedures", "Thoracic Surgery"}}, {}},
        {{"cuidados-paliativos", "Cuidados paliativos", {"Palliative Care", "Terminal Care"}},
         {"paliativos", "medicina paliativa"}},
        {{"dermatologia", "Dermatología", {"Skin Diseases", "Dermatology"}},
         {"piel", "dermatologia y venereologia", "dermatologia medico quirurgica y venereologia"}},
        {{"endocrinologia",
          "Endocrinología y nutrición",
          {"Endocrine System Diseases", "Metabolic Diseases", "Endocrinology"}},
         {"endocrinologia", "endocrino"}},
        {{"enfermedades-infecciosas",
          "Enfermedades infecciosas",
          {"Communicable Diseases", "Infections", "Anti-Infective Agents"}},
         {"infecciosas", "infectologia", "infecciones"}},
        {{"enfermeria", "Enfermería", {"Nursing Care", "Nursing"}}, {"enfermera", "enfermero"}},
        {{"enfermeria-comunitaria",
          "Enfermería familiar y comunitaria",
          {"Community Health Nursing", "Family Nursing"}},
         {"enfermeria comunitaria", "enfermeria de atencion primaria"}},
        {{"farmacia-comunitaria", "Farmacia comunitaria", {"Community Pharmacy Services", "Pharmacies"}},
         {"farmacia", "oficina de farmacia"}},
        {{"farmacia-hospitalaria",
          "Farmacia hospitalaria",
          {"Pharmacy Service, Hospital", "Medication Therapy Management"}},
         {"farmacia de hospital"}},
        {{"farmacologia-clinica",
          "Farmacología clínica",
          {"Pharmacology, Clinical", "Drug Therapy", "Drug-Related Side Effects and Adverse Reactions"}},
         {"farmacologia"}},
        {{"fisioterapia", "Fisioterapia", {"Physical Therapy Modalities", "Exercise Therapy"}},
         {"fisio", "fisioterapeuta"}},
        {{"genetica",
          "Genética clínica",
          {"Genetic Diseases, Inborn", "Genetic Testing", "Genetics, Medical"}},
         {"genetica", "genetica medica"}},
        {{"geriatria", "Geriatría", {"Geriatric Assessment", "Health Services for the Aged", "Geriatrics"}},
         {"gerontologia", "personas mayores"}},
        {{"hematologia",
          "Hematología y hemoterapia",
          {"Hematologic Diseases", "Blood Transfusion", "Hematology"}},
         {"hematologia", "sangre"}},
        {{"inmunologia", "Inmunología", {"Immune System Diseases", "Immunotherapy"}}, {}},
        {{"logopedia", "Logopedia", {"Speech Disorders", "Language Disorders", "Speech Therapy"}},
         {"logopeda", "foniatria"}},
        {{"matrona",
          "Matrona (enfermería obstétrico-ginecológica)",
          {"Midwifery", "Maternal Health Services", "Prenatal Care"}},
         {"matrona", "matron", "comadrona"}},
        {{"medicina-deporte",
          "Medicina de la educación física y el deporte",
          {"Sports Medicine", "Athletic Injuries", "Exercise"}},
         {"medicina del deporte", "medicina deportiva"}},
        {{"medicina-familia",
          "Medicina familiar y comunitaria",
          {"Primary Health Care", "Family Practice", "General Practice"}},
         {"medicina de familia", "atencion primaria", "medico de familia", "medica de familia"}},
        {{"medicina-trabajo",
          "Medicina del trabajo",
          {"Occupational Diseases", "Occupational Health", "Occupational Medicine"}},
         {"salud laboral"}},
        {{"rehabilitacion",
          "Medicina física y rehabilitación",
          {"Rehabilitation", "Physical and Rehabilitation Medicine"}},
         {"rehabilitacion", "medicina fisica"}},
        {{"medicina-intensiva",
          "Medicina intensiva",
          {"Critical Care", "Critical Illness", "Intensive Care Units"}},
         {"uci", "cuidados intensivos", "intensivista"}},
        {{"medicina-interna", "Medicina interna", {"Internal Medicine", "Chronic Disease", "Multimorbidity"}},
         {"internista"}},
        {{"medicina-nuclear", "Medicina nuclear", {"Radionuclide Imaging", "Nuclear Medicine"}}, {}},
        {{"medicina-preventiva",
          "Medicina preventiva y salud pública",
          {"Public Health", "Primary Prevention", "Preventive Medicine"}},
         {"medicina preventiva", "salud publica", "epidemiologia"}},
        {{"microbiologia",
          "Microbiología y parasitología",
          {"Bacterial Infections", "Parasitic Diseases", "Microbiology"}},
         {"microbiologia", "parasitologia"}},
        {{"nefrologia", "Nefrología", {"Kidney Diseases", "Renal Dialysis", "Nephrology"}},
         {"riñon", "dialisis"}},
        {{"neumologia", "Neumología", {"Lung Diseases", "Respiratory Tract Diseases", "Pulmonary Medicine"}},
         {"pulmon"}},
        {{"neurocirugia", "Neurocirugía", {"Neurosurgical Procedures", "Neurosurgery"}}, {}},
        {{"neurofisiologia",
          "Neurofisiología clínica",
          {"Electroencephalography", "Electromyography", "Neurophysiology"}},
         {"neurofisiologia"}},
        {{"neurologia", "Neurología", {"Nervous System Diseases", "Neurology"}}, {"neuro", "cerebro"}},
        {{"nutricion", "Nutrición humana y dietética", {"Nutrition Therapy", "Diet", "Nutritional Sciences"}},
         {"nutricion", "dietetica", "nutricionista"}},
        {{"ginecologia",
          "Obstetricia y ginecología",
          {"Pregnancy Complications", "Genital Diseases, Female", "Obstetrics", "Gynecology"}},
         {"ginecologia", "obstetricia"}},
        {{"odontologia", "Odontología", {"Tooth Diseases", "Mouth Diseases", "Dentistry"}},
         {"dentista", "estomatologia", "salud bucodental"}},
        {{"oftalmologia", "Oftalmología", {"Eye Diseases", "Ophthalmology"}}, {"ojos", "oculista"}},
        {{"oncologia-medica", "Oncología médica", {"Neoplasms", "Antineoplastic Agents", "Medical Oncology"}},
         {"oncologia", "cancer"}},
        {{"oncologia-radioterapica", "Oncología radioterápica", {"Radiotherapy", "Radiation Oncology"}},
         {"radioterapia"}},
        {{"optometria", "Óptica y optometría", {"Refractive Errors", "Vision Disorders", "Optometry"}},
         {"optometria", "optica"}},
        {{"otorrinolaringologia",
          "Otorrinolaringología",
          {"Otorhinolaryngologic Diseases", "Otolaryngology"}},
         {"otorrino", "orl"}},
        {{"pediatria", "Pediatría", {"Child Health", "Infant, Newborn, Diseases", "Pediatrics"}},
         {"pediatra", "neonatologia"}},
        {{"podologia", "Podología", {"Foot Diseases", "Podiatry"}}, {"podologo", "podologa"}},
        {{"psicologia-clinica",
          "Psicología clínica",
          {"Psychotherapy", "Mental Disorders", "Psychology, Clinical"}},
         {"psicologia", "psicologo", "psicologa"}},
        {{"psiquiatria", "Psiquiatría", {"Mental Disorders", "Psychotropic Drugs", "Psychiatry"}},
         {"salud mental", "psiquiatra"}},
        {{"radiodiagnostico", "Radiodiagnóstico", {"Diagnostic Imaging", "Radiology"}},
         {"radiologia", "diagnostico por imagen"}},
        {{"reumatologia", "Reumatología", {"Rheumatic Diseases", "Joint Diseases", "Rheumatology"}},
         {"reuma"}},
        {{"terapia-ocupacional",
          "Terapia ocupacional",
          {"Occupational Therapy", "Activities of Daily Living"}},
         {"terapeuta ocupacional"}},
        {{"urgencias",
          "Medicina de urgencias y emergencias",
          {"Emergency Treatment", "Emergency Medical Services", "Emergency Medicine"}},
         {"urgencias", "emergencias"}},
        {{"urologia", "Urología", {"Urologic Diseases", "Genital Diseases, Male", "Urology"}}, {"urologo"}},
    };
    for (Entry& entry : entries) {
        entry.names = {lower_words(entry.specialty.label)};
        entry.names.insert(entry.names.end(), entry.aliases.begin(), entry.aliases.end());
    }
    return entries;
}

const std::vector<Entry>& catalogue()
{
    static const std::vector<Entry> entries = read_catalogue();
    return entries;
}

}

std::vector<Specialty> search_specialties(std::string_view text)
{
    const std::string wanted = lower_words(text);
    const auto begins_a_word = [&](const std::string& name) {
        return name.starts_with(wanted) || name.find(" " + wanted) != name.npos;
    };
    const auto contains = [&](const std::string& name) { return name.find(wanted) != name.npos; };
    std::vector<Specialty> found;
    std::vector<Specialty> further;
    for (const Entry& entry : catalogue())
        if (std::ranges::any_of(entry.names, begins_a_word))
            found.push_back(entry.specialty);
        else if (std::ranges::any_of(entry.names, contains))
            further.push_back(entry.specialty);
    found.insert(found.end(), further.begin(), further.end());
    return found;
}

std::optional<Specialty> match_specialty(std::string_view label)
{
    const std::string wanted = lower_words(label);
    for (const Entry& entry : catalogue())
        if (std::ranges::find(entry.names, wanted) != entry.names.end())
            return entry.specialty;
    return std::nullopt;
}

}
