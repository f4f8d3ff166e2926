#include "domain/claims/health_words.h"

#include "core/text.h"
#include "domain/claims/phrases.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vellamor::claims
{

namespace
{

// How a Spanish word begins, and how those begin that stand for it in English. What is spelled alike in both
// needs no row.
constexpr std::pair<std::string_view, std::string_view> WORDS[] = {
    // What people suffer from
    {"aftas", "canker|aphthous|mouth ulcer"},
    {"ajo", "garlic"},
    {"almorrana", "haemorrhoid|hemorrhoid"},
    {"analitica", "blood test|laborator"},
    {"apnea", "apnea|apnoea"},
    {"arritmia", "arrhythm|fibrillation"},
    {"arroz", "rice"},
    {"avena", "oat|oats"},
    {"biberon", "bottle|formula"},
    {"bicicleta", "cycling|bicycle"},
    {"calvicie", "hair loss|bald|alopecia"},
    {"calvo", "hair loss|bald|alopecia"},
    {"canela", "cinnamon"},
    {"caries", "caries|tooth decay|dental"},
    {"cebolla", "onion"},
    {"chupete", "pacifier|dummy"},
    {"clamidia", "chlamydia"},
    {"colchon", "mattress"},
    {"colicos", "colic"},
    {"conjuntivitis", "conjunctivitis"},
    {"contracturas", "muscle|spasm"},
    {"corticoide", "corticosteroid|steroid"},
    {"desnutricion", "malnutrition|undernutrition"},
    {"destete", "weaning"},
    {"diabetes", "diabet|glyce|glyca"},
    {"digestion", "digesti|gastr"},
    {"edulcorante", "sweetener"},
    {"embolia", "embol"},
    {"empacho", "indigestion|dyspep"},
    {"erecci", "erectile"},
    {"esguince", "sprain"},
    {"espasmo", "spasm"},
    {"estiramiento", "stretch"},
    {"estirar", "stretch"},
    {"faringitis", "sore throat|pharyng"},
    {"fertilidad", "fertil"},
    {"ferula", "splint|brace"},
    {"fisioterapia", "physiotherap|physical therap"},
    {"flato", "stitch"},
    {"fortalec", "strength"},
    {"gargara", "gargl"},
    {"gastroenteritis", "gastroenteritis|diarrh"},
    {"gases", "flatulence|bloating"},
    {"hipo", "hiccup"},
    {"incontinencia", "incontinen"},
    {"infeccion", "infection|infected|sepsis"},
    {"inflamacion", "inflamm"},
    {"intolerancia", "intoleran"},
    {"irritacion", "irritat|rash"},
    {"jengibre", "ginger"},
    {"lagrima", "tear"},
    {"lentilla", "contact lens"},
    {"limon", "lemon|citrus"},
    {"lumbalgia", "back pain|low back"},
    {"lunar", "mole|nevus|naevus|melanoma"},
    {"masaje", "massage"},
    {"moco", "nasal|rhini|mucus"},
    {"moraton", "bruis"},
    {"musculo", "muscle|muscular"},
    {"nadar", "swim"},
    {"natacion", "swim"},
    {"naranja", "orange|citrus"},
    {"nervio", "nerve|neuropath"},
    {"nervios", "anxie|nervous"},
    {"orzuelo", "stye"},
    {"panal", "nappy|diaper"},
    {"parkinson", "parkinson"},
    {"parasito", "parasit"},
    {"pesas", "resistance training|strength training"},
    {"picadura", "sting|bite|bites"},
    {"placebo", "placebo|sham"},
    {"platano", "banana"},
    {"polen", "pollen"},
    {"probiotico", "probiotic"},
    {"rehabilita", "rehabilit|physiotherap|exercise"},
    {"rozadura", "blister|rash"},
    {"rinitis", "rhinitis"},
    {"sarna", "scabies"},
    {"sauna", "sauna"},
    {"sed", "thirst"},
    {"serologia", "serolog"},
    {"soja", "soy|soya"},
    {"somnolencia", "somnolen|sleepiness|drows"},
    {"soledad", "lonel|isolation"},
    {"taichi", "tai chi"},
    {"tartamud", "stutter"},
    {"toallita", "wipes|wipe"},
    {"ulcera", "ulcer"},
    {"urticaria", "urticaria|hives"},
    {"vertigo", "vertigo|dizzi"},
    {"yodo", "iodine"},
    {"yogur", "yogurt|yoghurt"},
    {"acne", "acne|acneiform"},
    {"pinch", "acupunct|inject|needle|vaccin"},
    {"magnesio", "magnesium"},
    {"calcio", "calcium"},
    {"zinc", "zinc"},
    {"digestiv", "digestive|gastro"},
    {"molestia", "discomfort|adverse|symptom"},
    {"recupera", "recover|function"},
    {"convulsi", "seizure|convulsi"},
    {"neumonia", "pneumonia"},
    {"agujetas", "soreness"},
    {"protesis", "prosthe|replacement|arthroplasty"},
    {"varicela", "chickenpox|varicella"},
    {"tosferina", "pertussis|whooping"},
    {"caspa", "dandruff|seborr"},
    {"piojo", "lice|louse"},
    {"verruga", "wart"},
    {"juanete", "bunion|hallux"},
    {"hongo", "fungal|fungus|fungi"},
    {"ronqu", "snore|snori|apnea|apnoea"},
    {"ronca", "snore|snori|apnea|apnoea"},
    {"calambre", "cramp"},
    {"arruga", "wrinkle"},
    {"menopausia", "menopaus"},
    {"regla", "menstru|period"},
    {"aborto", "miscarriage|abortion"},
    {"tristeza", "depress|sad"},
    {"depresion", "depress|affective"},
    {"adiccion", "addict|dependence"},
    {"dependencia", "dependence"},
    {"cacahuete", "peanut"},
    {"arandano", "cranberr|blueberr"},
    {"menisco", "menisc"},
    {"kilos", "weight|overweight|obese|obesi"},
    {"calorias", "calor|energy"},
    {"ahog", "breath|dyspn|drown"},
    {"alergi", "allerg"},
    {"ansiedad", "anxie|anxio"},
    {"apoplej", "stroke"},
    {"artrosis", "osteoarthritis|arthr"},
    {"asma", "asthma"},
    {"bronquitis", "bronchitis"},
    {"caida", "fall|fallen|fallers|fell"},
    {"caen", "fall|fallen|fallers|fell"},
    {"caigan", "fall|fallen|fallers|fell"},
    {"cansancio", "fatigue|tired"},
    {"cansad", "fatigue|tired"},
    {"cataratas", "cataract"},
    {"catarro", "cold|colds|respiratory"},
    {"ceguera", "blind|vision loss"},
    {"colico", "colic"},
    {"contagi", "transmi|infect|spread|contag"},
    {"deterioro", "deteriorat|worsening|progression|decline|impair"},
    {"desmay", "syncop|faint"},
    {"diarrea", "diarrh"},
    {"dolor", "headache|migraine|pain|ache|aches|analges"},
    {"duele", "headache|pain|ache"},
    {"duelen", "pain|ache"},
    {"duelo", "grief|bereave"},
    {"enfermedad", "disease|illness|disorder"},
    {"escoz", "burning|irritat"},
    {"estrenimiento", "constipation"},
    {"fiebre", "fever|febrile|temperature"},
    {"gota", "gout"},
    {"gripe", "influenza|flu"},
    {"herida", "wound|injur|lacerat"},
    {"hemorragi", "bleed|haemorrh|hemorrh"},
    {"sangra", "bleed|haemorrh|hemorrh"},
    {"hincha", "bloat|bloating|swell|edema|oedema"},
    {"ictus", "stroke|cerebrovascular"},
    {"infarto", "infarct|heart attack|coronary event|vascular event|cardiovascular event"},
    {"insomnio", "insomnia|sleep"},
    {"jaqueca", "migraine"},
    {"lesion", "injur|lesion"},
    {"lumba", "back|backa|lumbar"},
    {"malestar", "discomfort|distress|malaise"},
    {"mareo", "dizzi|vertigo"},
    {"migrana", "migraine"},
    {"mocos", "nasal|rhini"},
    {"muerte", "death|mortality|died|fatal|surviv"},
    {"mortalidad", "mortality|death|died|surviv"},
    {"muere", "death|mortality|died|surviv"},
    {"mueren", "death|mortality|died|surviv"},
    {"nausea", "nausea"},
    {"obesidad", "obese|obesi|overweight|body mass"},
    {"olvid", "forget|memory"},
    {"otitis", "otitis|ear infection"},
    {"paludismo", "malaria"},
    {"picor", "itch|itchi|itchi|prurit"},
    {"piedras", "stones|lithiasis"},
    {"quemadura", "burn|burns"},
    {"resaca", "hangover"},
    {"resfria", "cold|colds|respiratory"},
    {"sarampion", "measles"},
    {"sarpullido", "rash"},
    {"sobrepeso", "overweight|obese|obesi|body mass"},
    {"sofoco", "hot flush|hot flash|vasomotor"},
    {"sordera", "hearing"},
    {"tensionalta", "hypertens"},
    {"tos", "cough"},
    {"trombo", "thromb|clot|clotti|embol"},
    {"varice", "varic"},
    {"vomit", "vomit|emesis"},
    // What is measured
    {"arteria", "arter|vascular"},
    {"azucar", "sugar|gluco|glyce|glyca"},
    {"colesterol", "cholesterol|lipid|ldl"},
    {"defensas", "immun"},
    {"densidad", "density"},
    {"discapacidad", "disab"},
    {"hierro", "iron|ferri"},
    {"lenguaje", "language|speech"},
    {"movilidad", "mobility|function"},
    {"animo", "mood|depress"},
    {"orina", "urina|urine"},
    {"parto", "birth|deliver|labour|labor"},
    {"cesarea", "cesarean|caesarean"},
    {"peso", "weight|body mass|weight loss|obese|obesi|overweight"},
    {"adelgaz", "weight|fat|obese|obesi|overweight|calorie"},
    {"engord", "weight|obese|obesi|overweight"},
    {"presion", "pressure|hypertens"},
    {"pulso", "heart rate|pulse"},
    {"recaida", "relapse|recurren"},
    {"reflejos", "reaction|reflex"},
    {"respira", "breath|respirat"},
    {"sueno", "sleep|insomnia"},
    {"duerm", "sleep|asleep|insomnia"},
    {"dorm", "sleep|asleep|insomnia"},
    {"siesta", "nap|naps|napping"},
    {"supervivencia", "surviv|mortality"},
    {"supervivient", "surviv"},
    {"tension", "blood pressure|hypertens|systolic"},
    {"vista", "vision|visual|eye|myopia"},
    // Treatments
    {"analgesi", "analges|pain relief"},
    {"antiinflamatorio", "anti inflammatory|nsaid|ibuprofen|naproxen"},
    {"aspirina", "aspirin|acetylsalicylic"},
    {"audifono", "hearing aid"},
    {"cepill", "brush"},
    {"cirugia", "surge|surgi|operat"},
    {"comprimido", "tablet|pill"},
    {"crema", "cream|topical|sunscreen"},
    {"cribado", "screening"},
    {"dosis", "dose|dosage|daily"},
    {"faja", "belt|lumbar support"},
    {"hormona", "hormon|estrogen|oestrogen"},
    {"jarabe", "syrup|cough"},
    {"lavado", "wash|washi|hygiene"},
    {"lavarse", "wash|washi|hygiene"},
    {"mamografi", "mammogra|screening"},
    {"mascarilla", "mask"},
    {"medicacion", "medic|drug"},
    {"medicamento", "medic|drug"},
    {"farmaco", "medic|drug"},
    {"miel", "honey"},
    {"operar", "surge|surgi|operat"},
    {"paracetamol", "paracetamol|acetaminophen"},
    {"parche", "patch|patches|nicotine replacement"},
    {"pastilla", "tablet|pill|drug|medic"},
    {"pildora", "contracepti|pill"},
    {"anticoncep", "contracepti"},
    {"preservativo", "condom"},
    {"quimioterapia", "chemotherap|cancer"},
    {"radiografia", "radiogra|x ray"},
    {"resonancia", "magnetic resonance|mri|imaging"},
    {"suero", "rehydration|saline|serum"},
    {"terapia", "therap|treatment"},
    {"tratamiento", "treat|eating|eaten|therap"},
    {"vacuna", "vaccin|immuni"},
    {"vacunad", "vaccin|immuni"},
    {"vitamina", "vitamin"},
    // What people eat and do
    {"aceite", "oil"},
    {"alcohol", "alcohol|drink|drinki"},
    {"alimenta", "food|feed|feeding|feeding|diet"},
    {"arandano", "cranberr|blueberr"},
    {"ayun", "fast|fasti"},
    {"bail", "dance|danci"},
    {"beber", "drink|drinki|consum"},
    {"bebida", "drink|drinki|beverage"},
    {"cafe", "coffee|caffeine"},
    {"camin", "walk|walki|steps|physical activity"},
    {"carne", "meat"},
    {"cerveza", "beer|alcohol"},
    {"cigarrill", "cigar|smoke|smoki"},
    {"contaminacion", "pollut|nitrogen dioxide|particulate"},
    {"curcuma", "curcum|turmeric"},
    {"deporte", "sport|exercise|physical activity"},
    {"desayun", "breakfast"},
    {"dulce", "sweet|sugar"},
    {"ejercicio", "exercise|physical activity|training"},
    {"entrenamiento", "training|exercise"},
    {"estres", "stress"},
    {"fibra", "fiber|fibre"},
    {"frito", "fried"},
    {"fruta", "fruit"},
    {"frutos secos", "nut"},
    {"fuma", "smoke|smoki|tobacco|cigar"},
    {"fumar", "smoke|smoki|tobacco|cigar"},
    {"grasa", "fat"},
    {"huevo", "egg"},
    {"lactancia", "breastfe|lactat"},
    {"leche", "milk|dairy|breastfe"},
    {"legumbre", "legume|pulse"},
    {"nueces", "nut|walnut"},
    {"pan", "bread"},
    {"pescado", "fish|omega"},
    {"queso", "cheese|dairy"},
    {"refresco", "soft drink|soda|sugar sweetened|beverage"},
    {"reposo", "rest"},
    {"sal", "salt|sodium"},
    {"sedentari", "sedentar|sitting"},
    {"sol", "sun|ultraviolet"},
    {"tabaco", "smoke|smoki|tobacco|cigar"},
    {"te", "tea"},
    {"ultraprocesad", "ultra processed|ultraprocessed"},
    {"verdura", "vegetable"},
    {"vino", "wine|alcohol"},
    {"zumo", "juice"},
};

constexpr std::pair<std::string_view, std::string_view> BODY[] = {
    {"articula", "joint"},
    {"boca", "oral|mouth"},
    {"bronqui", "bronch|airway"},
    {"cabello", "hair"},
    {"cabeza", "head|heada"},
    {"cadera", "hip"},
    {"cerebr", "brain|cerebr|cogniti|neuro"},
    {"corazon", "heart|cardi|coronary"},
    {"dientes", "teeth|tooth|dental|caries"},
    {"diente", "tooth|teeth|dental"},
    {"encias", "gum|gingiv|periodont"},
    {"espalda", "back|backa|lumbar|spine|spinal"},
    {"estomago", "stomach|gastr"},
    {"garganta", "throat|pharyn|tonsil"},
    {"higado", "liver|hepat"},
    {"hueso", "bone|skelet|osteo|fractur"},
    {"huesos", "bone|skelet|osteo|fractur"},
    {"intestin", "bowel|gut|intestin|colon"},
    {"lengua", "tongue"},
    {"mama", "breast|mammar"},
    {"oido", "ear|hearing|otitis"},
    {"ojo", "eye|ocular|vision|ophthalm"},
    {"ojos", "eye|ocular|vision|ophthalm"},
    {"ovario", "ovary|ovari"},
    {"pancreas", "pancrea"},
    {"pecho", "chest|breast"},
    {"piel", "skin|dermat|dermal|cutan"},
    {"pierna", "leg|limb"},
    {"prostata", "prostat"},
    {"pulmon", "lung|pulmon|respirat"},
    {"rinon", "kidney|renal|nephr"},
    {"rinones", "kidney|renal|nephr"},
    {"rodilla", "knee"},
    {"sangre", "blood|haemo|hemog|serum|plasma"},
    {"tiroides", "thyroid"},
    {"utero", "uteru|uteri|cervi|endometr"},
    {"vejiga", "bladder|urina|urine"},
};

constexpr std::pair<std::string_view, std::string_view> PEOPLE_AND_PLACES[] = {
    {"almohada", "pillow"},
    {"atencion", "attention|alertness"},
    {"barrio", "neighbourhood|neighborhood"},
    {"cita", "appointment"},
    {"colegio", "school"},
    {"clase", "school"},
    {"consulta", "surgery|visit|consultation|doctor|clinic"},
    {"ducha", "shower"},
    {"escuela", "school"},
    {"familia", "family|families"},
    {"farmacia", "pharmac"},
    {"frio", "cold"},
    {"humo", "smoke"},
    {"medico", "physician|doctor|practitioner"},
    {"mochila", "backpack"},
    {"receta", "prescri"},
    {"residencia", "nursing home|care home|long term care|institutional"},
    {"silla", "chair|sitting"},
    {"turnos", "shift"},
    {"urgencias", "emergency"},
    {"videojuego", "video game|gaming"},
    {"visita", "visit|visiting"},
    {"dinero", "cost"},
    {"coste", "cost"},
    {"acompan", "presence|accompan|visiting"},
    {"abandon", "discontinu|dropout|stopped|adherence"},
    {"recetad", "prescri"},
    {"higiene", "hygiene"},
    {"pobre", "poor|depriv|income"},
    {"enfermo", "patient|ill|sick|disease"},
    {"embarazada", "pregnan|gestation|maternal"},
    {"embarazo", "pregnan|gestation|maternal"},
    {"gafas", "glasses|spectacle"},
    {"gravedad", "sever"},
    {"memoria", "memory|cogniti|recall"},
    {"fuerza", "strength"},
    {"equilibrio", "balance"},
    {"miedo", "fear|anxie|anxio"},
    {"andar", "walk|walki|steps|physical activity"},
    {"habla", "speech|language"},
    {"aprend", "learn"},
    {"sentad", "sitting|sedentar"},
    {"comer", "eat|eating|eaten|diet|food"},
    {"comida", "food|meal|diet"},
    {"agua", "water|hydrat"},
    {"correr", "run|runni"},
    {"desenlace", "outcome|endpoint"},
    {"crecimiento", "growth|height"},
    {"nacid", "birth|born|neonat"},
    {"nacimiento", "birth"},
    {"cuidadores", "carer|caregiver"},
    {"cuidador", "carer|caregiver"},
    {"cuidado", "care"},
    {"ruido", "noise"},
    {"luz", "light"},
    {"pantalla", "screen"},
    {"movil", "phone|screen"},
    {"aparato", "device"},
    {"desarrollo", "development"},
    {"calidad", "quality"},
    {"aleatorizad", "random"},
    {"ensayo", "trial"},
    {"seguimiento", "followed|follow up"},
    {"consejo", "advice|counsel"},
    {"carretera", "road"},
    {"trabajo", "work|occupation"},
    {"vive", "life|surviv|live|lived|lives"},
    {"vivir", "life|surviv|live|lived|lives"},
    {"vida", "life|surviv|mortality|death|longevity|lived|lifespan"},
    {"ingres", "hospital|admis|admit"},
    {"hospital", "hospital|admis|admit|inpatient"},
    {"abuel", "older|elder|grand"},
    {"ancian", "older|elder|aged"},
    {"adolescen", "adolescen|teens|teena|youth"},
    {"bebe", "infant|baby|babies|newborn|neonat"},
    {"bebes", "infant|baby|babies|newborn|neonat"},
    {"enfermera", "nurse"},
    {"escolar", "school|children"},
    {"hombres", "men|male"},
    {"jovenes", "young|adolescen"},
    {"madre", "mother|matern"},
    {"mayores", "older|elder|aged"},
    {"mujer", "women|woman|female"},
    {"mujeres", "women|woman|female"},
    {"nino", "child|pediatric|paediatric|infant"},
    {"ninos", "child|pediatric|paediatric|infant"},
    {"ninas", "child|pediatric|paediatric|infant|girl"},
    {"raton", "mice|mouse|murine"},
    {"ratones", "mice|mouse|murine"},
    {"rata", "rat"},
    {"celula", "cell"},
    {"aldeas", "village"},
    {"rural", "rural"},
    {"noche", "night"},
    {"nocturn", "night"},
    {"epilepsia", "epilep"},
    {"espasticidad", "spastic"},
    {"bacteria", "bacteri|microb|resistan"},
    {"virus", "viral|virus"},
    {"vih", "hiv"},
    {"semana", "week"},
    {"hongos", "fungal|fungus|fungi"},
};

constexpr std::size_t SHORT = 4;

// Whether a word of the table stands for this one.
bool covers(std::string_view known, std::string_view word)
{
    if (known.size() > SHORT)
        return word.starts_with(known);
    return word == known ||
           (word.size() == known.size() + 1 && word.ends_with('s') && word.starts_with(known)) ||
           (word.size() == known.size() + 2 && word.ends_with("es") && word.starts_with(known));
}

template <std::size_t count>
bool stands_in(const std::pair<std::string_view, std::string_view> (&rows)[count], std::string_view word)
{
    return std::ranges::any_of(
        rows, [&](const auto& row) { return row.first[0] == word[0] && covers(row.first, word); });
}

// What covers a word begins with the same letters.
std::string_view beginning(std::string_view word)
{
    return word.substr(0, 2);
}

struct Row {
    std::string_view word;
    Meanings meanings;
};

// By the beginnings of their words.
using Rows = std::map<std::string_view, std::vector<Row>>;

struct Table {
    Rows spanish;
    Rows english;
    // What English calls by two words.
    std::vector<Row> phrases;
};

// A meaning is an English word: what shares one is the same, also between two words of Spanish.
const Table& table()
{
    static const Table table = [] {
        Table made;
        std::map<std::string_view, std::uint16_t> numbers;
        const auto add = [&](std::string_view spanish, std::string_view english) {
            Meanings meanings;
            for (const std::string_view word : text::split(english, '|')) {
                const auto [known, is_new] =
                    numbers.emplace(word, static_cast<std::uint16_t>(numbers.size()));
                if (is_new)
                    (word.find(' ') == word.npos ? made.english[beginning(word)] : made.phrases)
                        .push_back({word, {known->second}});
                meanings.insert(known->second);
            }
            made.spanish[beginning(spanish)].push_back({spanish, std::move(meanings)});
        };
        for (const auto& [spanish, english] : WORDS)
            add(spanish, english);
        for (const auto& [spanish, english] : BODY)
            add(spanish, english);
        for (const auto& [spanish, english] : PEOPLE_AND_PLACES)
            add(spanish, english);
        return made;
    }();
    return table;
}

void add_meanings(const Rows& rows, std::string_view word, Meanings& meanings)
{
    if (const auto known = rows.find(beginning(word)); known != rows.end())
        for (const Row& row : known->second)
            if (covers(row.word, word))
                meanings.insert(row.meanings.begin(), row.meanings.end());
}

}

Meanings meanings_of(std::string_view spanish_word)
{
    Meanings meanings;
    add_meanings(table().spanish, spanish_word, meanings);
    return meanings;
}

bool is_about_health(std::string_view spanish_word)
{
    return is_health_matter(spanish_word) || stands_in(BODY, spanish_word);
}

bool is_health_matter(std::string_view spanish_word)
{
    return stands_in(WORDS, spanish_word);
}

Meanings meanings_in(std::string_view text, std::string_view words)
{
    Meanings meanings;
    for (std::size_t start = 0; (start = words.find_first_not_of(' ', start)) != words.npos;) {
        const std::size_t end = std::min(words.find(' ', start), words.size());
        const std::string_view word = words.substr(start, end - start);
        add_meanings(table().english, word, meanings);
        add_meanings(table().spanish, word, meanings);
        start = end;
    }
    for (const Row& phrase : table().phrases)
        if (occurs_in(text, phrase.word))
            meanings.insert(phrase.meanings.begin(), phrase.meanings.end());
    return meanings;
}

}
