/**
 * Turns a compact text table into a map from two-letter country codes to nationalities. The parser
 * removes the line breaks, splits at commas and cuts each entry by position: "AS American Samoan"
 * gives the key "AS" from the first two characters and the value from the fourth on, inner spaces
 * included. So each line but the last must end with a comma, or two entries merge into one. A
 * space after a comma or an indented line would shift the cuts, and a name can't contain a comma.
 * Names may repeat, such as "Congolese" for CD and CG, but a repeated code would overwrite the
 * earlier entry.
 */
const table = `
AD Andorran,AE Emirati,AF Afghan,AG Antiguan,AI Anguillan,AL Albanian,AM Armenian,AO Angolan,AR Argentinian,
AS American Samoan,AT Austrian,AU Australian,AW Aruban,AX Ålandish,AZ Azerbaijani,BA Bosnian,BB Barbadian,
BD Bangladeshi,BE Belgian,BF Burkinabe,BG Bulgarian,BH Bahraini,BI Burundian,BJ Beninese,BM Bermudian,BN Bruneian,
BO Bolivian,BR Brazilian,BS Bahamian,BT Bhutanese,BW Botswanan,BY Belarusian,BZ Belizean,CA Canadian,CD Congolese,
CF Central African,CG Congolese,CH Swiss,CI Ivorian,CK Cook Islander,CL Chilean,CM Cameroonian,CN Chinese,CO Colombian,
CR Costa Rican,CU Cuban,CV Cape Verdean,CW Curaçaoan,CY Cypriot,CZ Czech,DE German,DJ Djiboutian,DK Danish,DM Dominican,
DO Dominican,DZ Algerian,EC Ecuadorian,EE Estonian,EG Egyptian,EH Sahrawi,ER Eritrean,ES Spanish,ET Ethiopian,
FI Finnish,FJ Fijian,FK Falkland Islander,FM Micronesian,FO Faroese,FR French,GA Gabonese,GB British,GD Grenadian,
GE Georgian,GF French Guianese,GG Guernsey,GH Ghanaian,GI Gibraltarian,GL Greenlandic,GM Gambian,GN Guinean,
GP Guadeloupian,GQ Equatorial Guinean,GR Greek,GT Guatemalan,GU Guamanian,GW Bissau-Guinean,GY Guyanese,HK Hong Konger,
HN Honduran,HR Croatian,HT Haitian,HU Hungarian,ID Indonesian,IE Irish,IL Israeli,IM Manx,IN Indian,IQ Iraqi,IR Iranian,
IS Icelandic,IT Italian,JE Jersey,JM Jamaican,JO Jordanian,JP Japanese,KE Kenyan,KG Kyrgyz,KH Cambodian,KI I-Kiribati,
KM Comorian,KN Kittitian,KP North Korean,KR South Korean,KW Kuwaiti,KY Caymanian,KZ Kazakh,LA Laotian,LB Lebanese,
LC Saint Lucian,LI Liechtensteiner,LK Sri Lankan,LR Liberian,LS Basotho,LT Lithuanian,LU Luxembourgish,LV Latvian,
LY Libyan,MA Moroccan,MC Monégasque,MD Moldovan,ME Montenegrin,MG Malagasy,MH Marshallese,MK Macedonian,ML Malian,
MM Burmese,MN Mongolian,MO Macanese,MQ Martinican,MR Mauritanian,MS Montserratian,MT Maltese,MU Mauritian,MV Maldivian,
MW Malawian,MX Mexican,MY Malaysian,MZ Mozambican,NA Namibian,NC New Caledonian,NE Nigerien,NG Nigerian,NI Nicaraguan,
NL Dutch,NO Norwegian,NP Nepali,NR Nauruan,NU Niuean,NZ New Zealander,OM Omani,PA Panamanian,PE Peruvian,
PF French Polynesian,PG Papua New Guinean,PH Filipino,PK Pakistani,PL Polish,PR Puerto Rican,PS Palestinian,
PT Portuguese,PW Palauan,PY Paraguayan,QA Qatari,RE Réunionese,RO Romanian,RS Serbian,RU Russian,RW Rwandan,SA Saudi,
SB Solomon Islander,SC Seychellois,SD Sudanese,SE Swedish,SG Singaporean,SH Saint Helenian,SI Slovene,SK Slovak,
SL Sierra Leonean,SM Sammarinese,SN Senegalese,SO Somali,SR Surinamese,SS South Sudanese,ST São Toméan,SV Salvadoran,
SX Sint Maartener,SY Syrian,SZ Swazi,TC Turks and Caicos Islander,TD Chadian,TG Togolese,TH Thai,TJ Tajik,TK Tokelauan,
TL Timorese,TM Turkmen,TN Tunisian,TO Tongan,TR Turkish,TT Trinidadian,TV Tuvaluan,TW Taiwanese,TZ Tanzanian,
UA Ukrainian,UG Ugandan,US American,UY Uruguayan,UZ Uzbek,VA Vatican,VC Vincentian,VE Venezuelan,
VG Virgin Islander,VI Virgin Islander,VN Vietnamese,VU Ni-Vanuatu,WF Wallisian,WS Samoan,XK Kosovar,YE Yemeni,
YT Mahoran,ZA South African,ZM Zambian,ZW Zimbabwean`

/** Nationality by country code, such as "German". Browsers don't provide these. */
export const nationalitiesByCountryCode: ReadonlyMap<string, string> = new Map(
  table
    .replaceAll('\n', '')
    .split(',')
    .map(entry => [entry.slice(0, 2), entry.slice(3)]),
)
