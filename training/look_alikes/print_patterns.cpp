#include "training/look_alikes/print_patterns.h"

namespace zelk::training {
namespace {

// "word", "short word", "Word", "WORD", "Name" and "NAME" come from the lists of the line's language, "joinedName" from
// listings, and "region" and "region code" from lists of the world's regions and languages.
constexpr PatternTopic fields[] = {
    {"n",
     uR"(~
~
~#
~#
1#
~0
10
100
~00
~##
1##
~###
~000)"},
    {"day",
     uR"(~
~
1#
2#
3{0|1})"},
    {"day2",
     uR"(0~
1#
2#
3{0|1})"},
    {"mm",
     uR"(0~
0~
0~
1{0|1|2})"},
    {"year",
     uR"(20##
20##
20{0|1|2}#
20{0|1|2}#
19##
19##
18##
1{4|5|6|7}##)"},
    {"Mon",
     u"{Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Sept|Oct|Nov|Dec|Okt|Dez|Mai|juil|août|févr|déc|oct|nov|avr|ott|gen|lug|"
     u"abr|ago|dic|jul|okt|maj|aug}"},
    {"MON", u"{JAN|FEB|MAR|APR|MAY|JUN|JUL|AUG|SEP|OCT|NOV|DEC|OKT|DEZ|MAI|JUIL|LUG|OTT|AGO|DIC}"},
    {"Month",
     uR"({January|February|March|April|May|June|July|August|September|October|November|December}
{January|February|March|April|May|June|July|August|September|October|November|December}
{Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember}
{janvier|février|mars|avril|mai|juin|juillet|août|septembre|octobre|novembre|décembre}
{enero|febrero|marzo|abril|mayo|junio|julio|agosto|septiembre|octubre|noviembre|diciembre}
{gennaio|febbraio|aprile|maggio|giugno|luglio|agosto|settembre|ottobre|novembre|dicembre}
{januari|februari|maart|mei|juni|juli|augustus|oktober|stycznia|lutego|kwietnia|lipca|listopada|ledna|října}
{января|февраля|апреля|мая|июня|июля|августа|октября|ноября|лютого|липня|жовтня}
{Ιανουαρίου|Απριλίου|Ιουλίου|Αυγούστου|Οκτωβρίου|Νοεμβρίου})"},
    {"Day",
     u"{Mon|Tue|Wed|Thu|Fri|Sat|Sun|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday|Sunday|Mo|Di|Mi|Do|Fr|Montag|"
     u"Sonntag|lundi|mardi|jeudi|dimanche|lunes|lunedì|maandag|sön}"},
    {"time",
     uR"({0|1}#:{0|1|3|4|5}#
{0|1}#:{0|1|3|4|5}#
{0|1}#:00
~:{0|1|3|4|5}#
2{0|1|2|3}:{0|1|3|4|5}#
1{0|1|2}:00
##:##:##
{0|1}#.{0|3}0)"},
    {"roman",
     uR"({I|II|III|IV|V|VI|VII|VIII|IX|X}
{I|II|III|IV|V|VI|VII|VIII|IX|X}
{I|I|I|II|II|III}
{XI|XII|XIII|XIV|XV|XVI|XVII|XVIII|XIX|XX|XXI}
X{X|XX|L|XL}{I|II|III|IV|V|VI|VII|VIII|IX|}
L{X|XX|XXX|}{I|II|III|IV|V|VI|VII|VIII|IX|}
{M|MD|MDC|MDCC|MDCCC|MCM|CL|CXL|DC|CD}{C|L|X|XL|LX|XX|XXX|}{I|II|III|IV|V|VI|VII|VIII|IX|}
MM{I|II|III|X|XI|XII|XIII|XIV|XV|XVIII|XX|XXI})"},
    {"small roman",
     uR"({i|ii|iii|iv|v|vi|vii|viii|ix|x|xi|xii|xiii|xiv|xl|l|li|lii|liv|lx}
{i|ii|iii|iv|v|vi|vii|viii|ix|x})"},
    {"sum",
     uR"(<n>.##
<n>.00
<n>.{00|50|90|95|99|10}
~#.##
0.##
0.00
~,###.##
~#,###.00
~##,000
~,###
<n>
10.00
100.00
1.00
1,000.00
10,000)"},
    {"comma sum",
     uR"(<n>,##
<n>,00
<n>,{00|50|90|95|99|10}
0,##
0,00
~.###,##
~#.###,00
~ ###,##
~# ### ###
~'###.00
~.000,-
~##,-
10,-
1.000,00
10 000
100 000,00)"},
    {"decimal",
     uR"(~.#
~#.#
~.##
0.#
0.##
0.0#
0.00#
0.0
1.0
10.0
1.10
~##.#
0,#
~,#
~,##
~#,#)"},
    {"code letter",
     u"{A|B|C|D|E|F|G|H|J|K|L|M|N|P|Q|R|S|T|U|V|W|X|Y|Z|A|B|C|D|E|F|G|H|J|K|L|M|N|P|R|S|T|W|X|Z|I|O|O|I}"},
    {"letters",
     uR"(<code letter>
<code letter>
<code letter><code letter>
<code letter><code letter>
<code letter><code letter><code letter>)"},
    {"figures",
     uR"(~
~#
##
##
###
###
####
####
00##
#####
######
{1|0}0{0|1}
10{0|1}#
0{0|1}#
0{0|1}
{0|1}
{0|1})"},
    {"any", u"{A|B|C|D|E|F|G|H|I|J|K|L|M|N|O|P|Q|R|S|T|U|V|W|X|Y|Z|0|1|2|3|4|5|6|7|8|9}"},
    {"vin", u"{A|B|C|D|E|F|G|H|J|K|L|M|N|P|R|S|T|U|V|W|X|Y|Z|0|1|2|3|4|5|6|7|8|9}"},
    {"any code",
     uR"(<any><any><any><any><any>
<any><any><any><any><any><any>
<any><any><any><any><any><any>
<any><any><any><any><any><any><any><any>
<any><any><any><any><any><any><any><any><any><any>
<any><any><any><any><any><any><any><any><any><any><any><any><any>
^<any><any><any><any>##
^^<any>#<any>^
^#<any>#<any>^<any>
^^^^^^
^^^^<any>##
##<any><any>^)"},
    {"small any", u"{a|b|c|d|e|f|g|h|i|j|k|l|m|n|o|p|q|r|s|t|u|v|w|x|y|z|0|1|2|3|4|5|6|7|8|9}"},
    {"mixed any", u"{<any>|<small any>}"},
    // As in ICD-10, where I stands for the heart and O for births.
    {"diagnosis",
     uR"({A|B|C|D|E|F|G|H|I|I|I|I|J|K|L|M|N|O|O|O|P|Q|R|S|T|Z}##.#
{A|B|C|D|E|F|G|H|I|I|I|I|J|K|L|M|N|O|O|O|P|Q|R|S|T|Z}##.#
{A|B|C|D|E|F|G|H|I|I|I|I|J|K|L|M|N|O|O|O|P|Q|R|S|T|Z}##
{A|B|C|D|E|F|G|H|I|I|I|I|J|K|L|M|N|O|O|O|P|Q|R|S|T|Z}##.##)"},
    // Names that the lists lack, such as "Ilkin", "Isaro", "Ondal" and "Lomaka".
    {"rare name",
     uR"(Il{a|e|i|o|u|y|k|m|s|d|f|v|z|t|w|g}{n|r|s|k|m|v|x|l|d|t}{a|e|i|o|u|y|}
Il{a|e|i|o|u|k|m|s|d|f|v|t}{a|e|i|o|u}{n|r|s|k|m|v|l|d}{a|o|i|e|er|in|ov|ić|ton|ford|ley|}
I{b|d|g|k|m|n|r|s|t|v|z}{a|e|i|o|u}{b|d|g|k|l|m|n|r|s|t|v|z}{a|e|i|o|u|en|ik|ić|ov|}
I{b|d|g|k|m|n|r|s|t|v|z}{a|e|i|o|u}{b|k|l|m|n|r|s|t}{a|e|i|o|u}{n|r|s|wa|ki|mi|to|no|va|}
I{n|r|s|m}{b|d|g|k|m|p|t|v}{a|e|i|o|u}{l|n|r|s|t|k}{a|e|i|o|}
{O|O|L|K|T|S|N|P|B}{b|d|k|l|m|n|r|s|t|v|}{a|e|i|o|u}{b|d|k|l|l|l|m|n|r|s|t|v}{a|e|i|o|u}{l|n|r|s|ka|li|lo|}
{Al|El|Ol|Ul|Bil|Sal|Mil|Hal|Kol}{l|i|li|la|lo|o}{n|s|t|k|m|d|r|}{i|a|o|e|}
{<region>|<region>|<region>|IJ<word>}
<region>
<region>
<region>
<region>)"},
    // "о-в" is short for an island, "р-н" for a district, "кол-во" for a quantity.
    {"contraction",
     uR"({о-в|о-в|о-ва|о-ва|О-в|О-ва|о-ве|о-вов|о-вам|о-ви|О-ви|п-ов|п-ова|п-ів|р-н|р-на|р-не|р-ні}
{г-н|г-на|г-ну|г-жа|д-р|д-ра|проф-р|ул-ца|пр-т|пр-кт|б-р|пл-дь|м-н|мкр-н|кв-л|обл-ть|ст-ца|пос-к}
{о-во|об-во|т-во|изд-во|пр-во|гос-во|м-во|М-во|кол-во|к-во|ср-во|хоз-во|пр-во|стр-во|произ-во|отд-ние}
{ун-т|ин-т|Ин-т|НИИ|ф-т|б-ка|ф-ка|з-д|к-т|т-р|ж-д|ж.-д.|с-з|к-з|а-д|м-б|гр-н|гр-ка|р-р|ф-ла|эл-т|к-рый|к-рая})"},
    {"place in Cyrillic",
     uR"({К|С|М|Б|Т|В|Г|Д|Н|П|Р|Ф|Х|Л|Ш}{а|о|у|и|е|ы|ю}{л|р|н|м|к|т|с|д|б|в}{а|о|и|ы|у|}
{К|С|М|Б|Т|В|Г|Д|Н|П|Р|Ф|Х|Л|О|И|А}{а|о|у|и|е|}{л|р|н|м|к|т|с|д}{а|о|у|и}{н|л|р|в|к|т|м}{ск|о|а|ия|ово|ин|ь|}
{Большой|Малый|Северный|Южный|Новый|Святого|Верхний|Великий} {К|С|М|Б|Т|В}{а|о|у|и}{л|р|н|м}{ан|ов|ин|ица|ка|}
<word>)"},
    {"I word",
     u"{Image|Images|Info|Index|Ink|Input|Install|Installer|Instance|Int|Interface|Internal|Iterator|Item|Items|Icon|"
     u"Icons|Id|Id|ID|IDE|IO|IP|Import|Include|Init|Inspector|Invoice|If|In|Is|Inside|Instant|Invest|Inn|Ion|Iron|Ice|"
     u"Inc|Idea|Ideas|Isle|Issue|Invalid|Infinite|Indicator|Interest|Insert|Identity|Ignore|Illustrator|Illusion}"},
    {"litres",
     uR"({~|~|~|1|1#|~#|~0|10|100}
{0|~}{.|,}{#|5|75|33|25|##|#5|0}
{~|}<fraction>)"},
    {"fraction", u"{½|¼|¾|⅓|⅔|⅛|½|½}"},
    {"hex", uR"({0|1|2|3|4|5|6|7|8|9|a|b|c|d|e|f}{0|1|2|3|4|5|6|7|8|9|a|b|c|d|e|f})"},
    {"HEX", uR"({0|1|2|3|4|5|6|7|8|9|A|B|C|D|E|F}{0|1|2|3|4|5|6|7|8|9|A|B|C|D|E|F})"},
    {"part",
     uR"(<word>
<word>
<word>
<word><figures>
`<word>
`````
{io|lib|sql|ssl|log|url|util|xml|html|tool|lol|cli|ui|old|tmp|api|http|idx|col|val|null|pool})"},
    {"host",
     uR"({www.|www.|}<part>.{com|com|com|org|org|net|edu|gov|io|de|de|co.uk|fr|it|es|nl|pl|eu|info|il|lt|lv|ee|no|ro|cl|com.au|co|ac.at}
{www.|}<part>-<part>.{com|org|net|de|fr|it|nl|pl|eu}
{mail|blog|shop|docs|portal|login|old}.<part>.{com|org|net|io})"},
    {"path",
     uR"(<part>
<part>/<path>
<part>-<part>
<part>_<part>
{bin|doc|src|lib|local|include|en|pub|wiki|index|public|blog|tools|files|images|static|lib64}/<path>
{~|20##|~.#|v~}/<path>)"},
    {"extension",
     u"{txt|pdf|html|htm|php|png|jpg|JPG|csv|xml|doc|docx|xlsx|xls|c|cpp|h|py|sh|sql|log|zip|tar.gz|conf|json|toml|yml|"
     u"old|ini|dll|odt|so.~|mp3|mp4|tif}"},
    {"element",
     u"{H|C|O|O|O|N|Na|K|S|P|Cl|Cl|Al|Al|Si|F|I|Li|Mg|Ca|Fe|Cu|Zn|Ag|Br|Ti|Mn|Ni|Co|Cr|Pb|Sn|B|Zr|Mo|In|Ir|Tl|Ba|Hg|Au|"
     u"V|W|Y|La|Ce}"},
    {"count",
     uR"(
~
{2|2|2|3|3|4|4|5|6|7}
1{0|1|2|3|4|5|6|7|8}
2#
{~|}0)"},
    {"organic",
     u"C{~|~|~|1#|1#|2#|}H{~|~|1#|1#|2#|3#|{1|2|3|4}0|}{N{|2|3|4}|}{O|O2|O2|O3|O4|O5|O6|O~|O1#|O10|O11|}{S|P|Cl|Cl2|Br|"
     u"I|F3|Na|ClN|}"},
    {"unit",
     u"{l|l|l|ml|ml|cl|dl|hl|L|mL|g|kg|mg|t|lb|lbs|oz|m|mm|cm|km|m²|m3|cm2|in|ft|W|kW|kWh|MW|V|mV|A|mA|Ah|mAh|Ω|kΩ|Ohm|"
     u"kOhm|MOhm|Hz|kHz|MHz|GHz|F|µF|nF|pF|lm|lx|lux|dB|bar|mbar|Pa|kPa|psi|N|Nm|J|kJ|kcal|cal|°C|°F|K|s|ms|min|h|hrs|"
     u"mol|mmol|ppm|rpm|GB|MB|KB|TB|Mbit/s|px|pt|dpi|IU|I.E.|l/min|l/h|mg/l|g/l|mmol/l|ml/min|µg/l|g/100 ml|km/h|l/100 "
     u"km|cal.|gal|tbsp|tsp|EL|TL|Stück|St.|pcs|pc|x|%|% vol|‰}"},
    {"street",
     uR"({<Name>|<Word>|Old|High|Hill|Mill|Oak|Elm|Lime|Church|Station|King's|Queen|Olive} {Street|St|St.|Road|Rd|Lane|Avenue|Ave|Hill|Close|Drive|Blvd|Place|Court}
{<Name>|<Word>}{straße|str.|weg|platz|allee|gasse|laan|straat|plein|gatan|vej|gata|katu|utca|iela}
{rue|avenue|place|bd|boulevard|allée|quai} {de |du |des |de la |de l'|}<Name>
{Via|Viale|Piazza|Largo|Corso|Calle|Avda.|Plaza|Rua|Av.|ul.|al.|Str.|ulica|Ul.} <Name>
{ул.|пр.|вул.|бул.} <Name>
{Οδός|Λεωφ.} <Name>)"},
    {"city",
     uR"(<Name>
<Name>
<Name>
{London|Berlin|Paris|Oslo|Lisboa|Ljubljana|Köln|Milano|Lyon|Lille|Liège|Luzern|Bologna|Dublin|Bristol|Toulouse|Leipzig|Halle|Osnabrück|Odense|Oulu|Olomouc|Olsztyn|Oradea|Iași|İstanbul|İzmir|Izmir|Istanbul|Ioannina|Ohio|Orlando|Oakland|Illinois|Idaho|Iowa|Oregon|Ontario|Irvine|Ipswich|Oxford|Inverness|Innsbruck|Ingolstadt|Oldenburg|Linz|Ulm})"},
    {"postcode",
     uR"({^~|^~#|^^~|^^~#|^~^|^^~^|^^0|^0|^^10} #^^
{^~|^~#|^^~|^^~#|^^1#|^^0|^^~0} {0|1}^^
{AB|AL|B|BA|BD|BL|BS|BT|CA|CB|CF|CO|CV|DL|DN|E|EC|EH|G|GL|GU|HP|IG|IP|IV|KT|L|LA|LD|LE|LL|LN|LS|LU|M|ML|N|NG|OL|OX|PL|PO|RG|S|SL|SO|SW|TN|W|YO}{~|~#|1#|0|~0} #^^)"},
    {"plate",
     uR"(^^## ^^^
^^## ^^^
^## ^^^
^^^ ###
^^^ ####
^^^-####
^^^-###
###-^^^
#### ^^^
### ^^ ##
^^-###-^^
^^-##-##
##-^^-##
^ #### ^^
^^ ####^
^### ^^ ##
^^##^^####
^^ ## ^^ ####
~^^^###
^{^|}-^{^|} ####
^{^|}-^{^|} {~|10|1#|~0#|###}{E|H|}
{I|O|D|G|F|EI|LN|OO|OH|OK|HB|N}-^^^{^|})"},
    {"resistor", u"{0R|1k|10k|100k|1M|10M|4k7|1k0|100R|10R|0R1|~k~|~~0R|~~k}"},
    {"capacitor", u"{100n|10n|1n|1u|10u|100p|10p|1u0|4u7|100nF|10 µF|1000 µF|~~0 pF|~#p}"},
    {"compound",
     uR"(<Word><word>
<Word><word>
<Name><word>)"},
    {"initialism",
     uR"(<code letter><code letter>
<code letter><code letter><code letter>
<code letter><code letter><code letter>
<code letter><code letter><code letter><code letter>
<acronym>
<acronym>)"},
    {"phone",
     uR"({0##|01#|0##0|010|0#|01} {### ####|#### ####|### ## ##|## ## ##|######|10 10 10|### ###}
{0#|01|09|0~#|0~0}{-|/|.|}{########|#######|### ## ##|### ####|#######|10 01 10}
{+|00}{1|4#|3#|7|420|358|10|90|60|48|44|49} {(0)|}{~#|~##|~|1#|10} {### ####|#### ####|### ## ##|## ## ##|######|10 10 10|### ### ##}
({0##|01#|0##0|010|~##|~0~|0#} ){ |}{### ####|###-####|### ## ##|####-####|10 01 00|######}
0{1|2|3|6}{ |.|}##{ |.|}##{ |.|}##{ |.|}##
{~##|~0~|1-800|010}-###-####
+##########{#|##}
{###|####}-{####|###}
8 {(|}{800|495|10#|~##}{)|} ###-##-##)"},
    {"initials",
     uR"(^.^
^.
^.
^. ^.
^.^.
{I|O|L}.
{I|O|L}. ^.
^. {I|O|L}.)"},
    {"acronym",
     u"{IBM|ILO|IOC|AOL|LLC|OECD|NATO|UNICEF|UNESCO|ISO|DIN|IEC|IEEE|ICAO|OPEC|WTO|WHO|IMF|ILS|IOU|IQ|IP|IT|AI|OK|"
     u"TOTAL|LED|OLED|LCD|USB|HDMI|DVI|BIOS|CPU|RPM|SOS|VIP|PIN|POS|POI|GPL|LGPL|MIT|FAQ|IVF|EEC|FBI|CIA|SIM|LOL|PLC|"
     u"OHG|GmbH|KG|AO|OOO|ООО|ЗАО|ОАО|АО|ПАО|ІПН|ИНН|ОГРН|ИНО|DO|NO|ON|IN|II|ID|I/O|OS/"
     u"2|O&M|R&D|HQ|COO|CIO|CEO|CFO|OEM|ODM|KO|PO|TO|SO|GO|SOL|TOEFL|HELLO|LOT}"},
};

constexpr PatternTopic topics[] = {
    {"terms",
     uR"(<litres>l {<word>|<Word>|of <word>|<word> <word>}
{<word>|<Word>|,|(} <litres>l{,|.|)|;| <word>|/<word>}
<litres>{ | }{<word>|<Word>|of <word>}
<contraction> <place in Cyrillic>{,|.|;|} {<word>|<contraction> <place in Cyrillic>|}
{<word>|<place in Cyrillic>|в|на|и} <contraction>{,|.|)|} {<word>|<place in Cyrillic>}
{0|1|2|~|10|~0}-{й|я|е|го|м|му|х|ти|ю|ой} {<word>|<place in Cyrillic>}
{<Name>|<initials>|<word>|and|und|et} <rare name>{,|.|'s|’s|} {<word>|<Name>|and <Name>|<word> <word>}
{<Word>|<Word>|<Name>|<word>|Free|Open|Get|My|Web|Pro}<I word>{,|.|:|)|} {<word>|<n>|<Word>|~.#}
{ls|ls|lsof|lsblk|ln|ll|less|login|last|id|ip|io} {-l|-la|-al|-l|-i|-1|-lh|-ltr} {<word>|<path>|<word>/|}
{CO2|CO2|CO2|CO₂|H2O|O2|O3|NO2|SO2|NOx|H2|N2O|CH4|CO}
{CO2|CO2|CO2|NO2|O2|H2O}{-Emissionen|-Ausstoß|-neutral| emissions|-uitstoot|-udledning|-utsläpp| levels| footprint| content|-Gehalt|, |.| in | und | et | and }
{mg|kg|t|Tonnen|tonnes|tonnes de|tonnellate di|toneladas de|emissions of|émissions de|of|de|di|von} {CO2|CO2|H2O|O2|NO2|O3}{,|.|;|}
{COVID-19|Covid-19|SARS-CoV-2|H1N1|H5N1|HIV-1|B12|D3|K2|B1|A4|A0|A1|A3|DIN A4|3D|2D|MP3|MP4|5G|4G|G20|G7|G8|G10|F1|Formula 1|V8|4x4|24/7|9/11|Y2K|Web 2.0|Industrie 4.0|U-20|U21|1080p|4K|HD|Full HD|ISO 9001|ISO 14001|PM10|PM2.5|WWI|WWII|II|I|100%|1-0|AA|A-1|B-1|T-1000|R2-D2|C-3PO|Area 51|Channel 4|BBC1|BBC One|BBC Radio 1|ZDF|RTL|RAI 1|La 1|TF1|O2 Arena|iOS 10|iOS|iPhone 10|iPad 1|iPod|Windows 10|Windows XP|OS X|macOS 11|Android 10|Office 2010|Boeing 747|Airbus A310|A320|A380|DC-10|MD-11|F-16|F-104|B-1|B-52|Ju 52|U-Boot|U 10|Audi A1|BMW i3|BMW X1|Golf I|Golf II|Fiat 500|Peugeot 107|Porsche 911|Mazda MX-5|Apollo 11|Apollo 13|Voyager 1|Voyager 2|Sputnik 1|Soyuz 10|Io|Europa|Pluto|Blink-182|U2|UB40|Level 42|Sum 41|Boyz II Men|Maroon 5|One Direction|Nr. 1|No. 1|number 1|Top 10|top 10|TOP 10|Top 100|Big 10|Catch-22|Fahrenheit 451|Oceans 11|Ocean's 11|Room 101|Route 66|Studio 54|Chanel No. 5|10 Downing Street|101 Dalmatians|1001 Nights|007|1984|Se7en}
<WORD>{,|.|:|;| <word>| <Word>| <n>|!|}
{press|Press|Drücken Sie|Taste|touche|tecla|tasto|key|Key} {Esc|ESC|F1|F10|F11|Alt+1|Ctrl+O|Ctrl+I|Ctrl+0|Ctrl+L|Ctrl+^}{,|.| or| oder| et|}
<acronym>{:|,|.|;|)|?| <n>| <Name>| <word>}
{’|'}{10|11|01|0~|1#|~0|~1|~#}{,|.| came| to|}
{<word>|<word>} {o|z|k|v|u|s|i|a|O|I|o|od|do|na|po|za|la|el|il|al|i|y|e|os|do} {~|~#|10|1|11|100}{,|.| <word>|}
{a.C.|d.C.|f.Kr.|e.Kr.|př. n. l.|n. l.|p.n.e.|v.l.|bl.a.|bl. a.|o.a.|o.ä.|i.d.R.|i. d. R.|i.e.|i. e.|s.l.|s.d.|s. l.|s.l.n.d.|v.l.n.r.|o.l.|u.l.|o. Ä.|I.E.|i.A.|i. A.|I.V.|i. V.|i.V.|p.l.|t.o.m.|m.fl.|ill.|Ill.|Ill.mo|ill.mo|Gent.mo|Ir.|ir.|Lic.|lic.|Il.|il.|l.c.|loc.|lok.|ol.|Ol.|Kl.|kl.|kl|Bl.|Pl.|pl.|Abl.|Inkl.|inkl.|incl.|Incl.|exkl.|zzgl.|vgl.|Vgl.|bzgl.|evtl.|engl.|lgh|tlf.|tel.|tél.|ul.|Ul.|al.|Cl.|cl.|m.l.|col.|Col.|vol.|Vol.|fol.|Fol.|l.|L.|O.|o.|I.|i.} {<word>|<Word>|<n>|~|10|1|<Name>}{,|.|)|}
{esc.|piso|lok.|lgh|m.|kl.|kv.|dv.|app.|Apt|Whg.|Top|Stg.|1. OG|tr.|bâtiment|bât.|étage|int.|scala|sc.|planta|puerta|lejl.|st.tv|1.th|2. tv|ap.|bl.|et.|кв.|буд.|д.|корп.|оф.} {~|10|1|11|I|II|1.º|~.º|1.ª|A|~^|1^|~0|0~|1101|10##}{,|.| <word>|}
{El|Il|Al|Ol|Ul}{y|i|ya|o|ina|ena|iver|ton|la|ga|af|mari|ze|se|ia|ias|ija|iana|ke} {<Name>|<word>|and <Name>}
{l'|l'|l’|d'|qu'|L'|L'|L’|D'}{eau|huile|air|état|homme|ensemble|école|article|un|autre|utilisateur|année|Europe|heure|enfant|histoire|industrie|île|oiseau|œuvre|ordre|acqua|olio|anno|altro|aria|Italia|isola|uomo|opera|amore|estate|aigua|altre|home|hotel|impôt|image|or|Orient|hôpital|idée|intérieur|hiver|été|âge|avion|oubli|objet|on|an|est|ouest|addition|aide|ail|oignon|orange|œuf|os} {<word>|de|de la|du|d'|et|est|à|di|della|e|}
{l'|l'|l’}<word> <word>
<word> {là|là|voilà|delà}{,|.|} <word>
{Ier|IIe|IIIe|IVe|Ve|Xe|XIe|XIIe|XVIIIe|XIXe|XXe|XXIe|IIᵉ|1er|2e|10e|11e|Ire|1re} {siècle|République|arr.|arrondissement|Empire|millénaire|partie|étage|av. J.-C.|s.|<word>}
{Il|Il|Ils|Ils|Elle|Elles|Il y a|Il est|Ils ont|Il faut|Il a|Il n'y a|Il s'agit|Il presidente|Il primo|Il governo|Il nuovo|Il tempo|Illustration|Illustré|Illegal|Illinois|Illness|Illusion|Illumination|Ill} {<word>|<word> <word>|que <word>|<Name>}
{und|oder|nicht|ist|ein|n.|i. O.|i.O.|IO|iO|n.i.O.|NIO|IO/NIO|IO|ok} {IO|I/O|OK|<acronym>}{,|.|:|;|-Port|-Karte|-Modul|-Link| <n>|}
{<word>|<Word>|No.|ID} <any code>{,|.|} <word>
{#|}{AI|KI|IA|IoT|OCR|BI|UI|UX|API|OOP}{, |. | #| }{#|}{<word>|<Word>|AI|UI}
{<Name>|<Word>|<Word> <Word>} {I|II|II|III|III|IV|VI|VII|VIII|XII|XIII}{,|.|;|:|)|}{ <word>| <Word>| <Name>|}
{World War|<Word>|<Word> <Word>|<Name> <Name>|Part|Type} {II|III|II}{ <word>|,|.|;| <word> <word>|} <word>
{<Word>|<Name>} {I|II|III|IV|VI|VII}, <Name> {I|II|III|IV|VI|VII}{,|.|} {<word>|<Name>}
{H2O|CO2|H2O|O2|O3|NO2|SO2|N2O|H2O2|NaCl|HCl|KOH|CaO|MgO|K2O}{, | und | and | et | + | → | = |/}{H2O|CO2|H2O|O2|O3|NO2|SO2|N2O|H2O2|NaCl|HCl|KOH|CaO|MgO|K2O}{,|.|;| <word>|}
{~|~#|1|10|0,5|1,5|0.5|100}{ |}l{,|.|;|)| <word>| / |, }{~|~#|1|10|}
{<word>|<Word>} l{, <word>| <word>|. <Word>})"},
    {"lists",
     uR"(<rare name>, <rare name>, <Name>
<rare name> <Name>, <Name> <rare name>
<region>, <region>, <region>
<region>; <region>, <region>
<contraction> <place in Cyrillic>, <contraction> <place in Cyrillic>, <contraction> <place in Cyrillic>
<Name>, <Name>, <Name>
<Name>, <Name>, <Name>, <Name>
<Name>, <Name>, <Name>, <Name>, <Name>
<Name> <Name>, <Name> <Name>, <Name> <Name>
<Name> <Name>, <Name> <Name>
<Name> {<Name>|<Name>-<Name>}, <Name>{-<Name>|} <Name>
<Name>-<Name>, <Name>
<Name>, <Name>{;|.|,| &| and| und| et| y| e| og| i} <Name>
{van |van der |van den |de |di |del |von |von der |la |le |Mac|Mc|O'|D'|St. |San |Al-|El |Ibn }<Name>, <Name>, {van |de |von |Mac|Mc|O'|D'|El |}<Name>
<Name> {I.|O.|L.|^.|I|II} <Name>, <Name> {I.|O.|L.|^.} <Name>
<Name> (<Name>), <Name> (<Name>)
<Name> (<Word>), <Name> ({<acronym>|^^|^^|BO|IL|LI|LO|OL|OR|IO})
<Name> ({<year>|<n>|<acronym>}), <Name> ({<year>|<n>|<acronym>})
<Name>{strasse|straße|str.|weg|platz|gracht|straat|laan|gatan|gade|utca|stad|berg|ov|ova|ska|ski|sson|sen|ić|escu|idis|enko}, <Name>{straße|str.|weg|gracht|straat|gatan|gade|utca|ova|ski|sson|sen|ić|escu|enko}
<Name>{straße|str.|gracht|straat|park|gatan|gade|utca| Street| Road| Close|ova} {~#|~##|1|10|1##}{, | }{I|II|III|A|B|~} {<Name>|}
<n> {<Name> <Name>|<Name>} {Street|Road|Lane|Drive|Place}, <Name>
<Word>, <Word>, <Word>
<Word>, <Word>, <Word>, <Word>
<Word> <word>, <Word> <word>, <Word> <word>
<word>, <word>, <word>
<word>, <word>, <word>, <word>
<short word>, <short word>, <short word>
<short word>{,|:| –| n.| v.| adj.| m.| f.} <word>{, <word>|}
<WORD>, <WORD>, <WORD>
{I|O|A|E|Y|Ö|Ó|À} {<word>|<Word>}, <Name>
<Word> <Word>, <Word> <Word>
{<Word>|<Name>}-{<Word>|<Name>}-{Straße|Platz|Allee|Weg|Str.|<Name>}
{<Word>|<Name>}-{und|o|do|da|sur|le|la|les|on|in|en|i}-{<Word>|<Name>})"},
    {"names in prose",
     uR"({<word> <word>|<word>|<Word>} <Name> {<word>|<Name>|<word> <word>}
{<word> <word>|<word>|<Word>} <Name>{,|.|;|:|'s|’s} {<word>|<Name>|<word> <word>}
{<word>|<Name>} {and|und|och|et|y|e|i|og|en|&} <Name> <word>
{<word>|<Word>|<n>} <compound>{,|.|} {<word>|<Name>|<n>|<word> <word>}
{Mr|Mrs|Ms|Herr|Frau|Mme|Mlle|Dr} <compound>{,|.|} <word>
<compound>{, | & | and |, ~#|: | }{<compound>|<Name>|<n>|<word>}
{<word>|<Name>} {Mc|Mc|Mac|O'}<Name>{,|.|'s|} {<word>|<Name>|<word> <word>}
<Name> {Mc|Mc|Mac|O'}<Name>{, <word>| <word>| <n>|})"},
    {"numbers in prose",
     uR"({<word>|<Word>|<Word>’un} {1|1|~|10|11|~#}{'|’}{inci|nci|üncü|uncu|de|da|den|dan|e|a|i|in|ün|si|lik|ten} <word>
{s.|siglo|sec.|séc.|Jh.|<word>} {I|II|III|IV|V|X|XI} {a. C.|d. C.|a.C.|d.C.|v. Chr.|n. Chr.|p.n.e.}{,|.|;| <word>|}
<litres>{l|l|l|L} <Word>{, | und | et | e | y | }<litres>{l|l|l|L} <Word>
{<word>|<Word>|<WORD>} {1#|11|10|01|~1}.{1#|11|10|01|~1}{.{1#|11|10|01|~1}|}{,|.|} {<word>|<Word>|<n>}
{1#|11|10|~1|~0}.{11|10|1#|#1}{ |, }{1#|11|10|~1|~0}.{11|10|1#|#1}{ |, }{1#|11|10|~1|~0}.{11|10|1#|#1}
<word> <day2><Mon><year> <word>
<word> <day2><Mon><year>, <word>
<word> {<day2>|<day>} {<Mon>|<Month>} <year> <word>
{<Day>, |<Day> |}<day> <Month>{ <year>|} <word>
{<Day>, |<word> |}{10|11|1|21|30|31|20|0~} <Month>{,|.| <year>|} <word>
<word> <year>-<mm>-<day2> <word>
<word> <word> {~1|~1|1|1#|~#|~0|10|1##|~##} <word> <word>
<word> {~1|~1|1|11|~#|~0|10|1##|~#1} <word>
<word> {~1|~1|1|11|~#|~0|10|1##|~#1} <word>{,|.} <word>
<word> {~1|1|11|21|31|10|20|30|~0}.{ |}<word> <word>
<word> {~1|1|11|21|31|10|20|30|~0}. <Word> <word>
<word> {<Word>|<word>} {~1|~0|~#1|1}{,|.|;|:|)} <word>
{~1|~0|1|1#|1##} <word> <word>
<word> {1|10|~1} {and|und|et|a|y|e|i|og|en|or|bis|to|až|do|-} {11|20|~1|~0} <word>
<word> {18|19|19}## <word>
<word> {18|19|19}##{,|.} <word> <word>
<Word> {1|~1|10|1#}{,|.|:} <word> <word>
{No|Nr|N°|Art|pp|p|S|str|č|§}. {1|~1|1|10|11|~0}{.|,| } <word>
<word>{.|,|.”}{1|~|10|1#} <Word> <word>
<Name>, {~#|10|1##}, {1##|~#}–{1|1#|~#}, {1##|~#} n. {1|~})"},
    {"abbreviations",
     uR"(<initialism>
<initialism>{,|.|:|;|)|’s|s} <word>
<word> <initialism> <word>
<word> <initialism>{,|.| and| und| et| or|-<Word>} <word>
<WORD> <initialism> <WORD>
{<Word> <Word>|<Name>} (<initialism>){,|.|} <word>
{the|The|die|la|le|il|de|het} <initialism>{’s|}{ <word>| <Word>|})"},
    {"registers",
     uR"({<Word>|<word>} <n>-{I|I|II|III|A|l|1|2|B}{,|.|;|:|)|} {<n> <word>|<word>|<Word>}
{<Word>|<word>} {DN|PN|NW|M|G|R|K|T}~#{-|/| }{I|II|III|A|1|10}{,|.|;|} <word>
{Quarter|Quartal|Trimestre|trimestre|квартал|Kwartał|čtvrtletí|Semester|Term|Half|Series|Issue|No.|Nr.|<Word>} {20##|19##}{-|/| }{I|I|II|II|III|IV|1|2|10}{:|,|.|;|)|}{ <sum>| <word>|}
{20##|19##|~#|1##|~##}{-|/}{I|I|II|III|IV|V|VI}{:|,|.|;|)|} {<sum>|<word>|<n>}
<postcode>
<postcode>
<postcode>
<city>, <postcode>
<city> <postcode>
<street>, <city> <postcode>
<street> <postcode> <Name>
<plate>
<plate>
{plates|Kennzeichen|Kfz|Reg.|plaque|targa|matrícula|nummerplade|rej.|SPZ|reg. nr} <plate>{,|.|} {<plate>|<word>|}
{R|R|C|L|D|Q|IC|U|J}{~|~#|1|10|1##|~0~}: {<resistor>|<capacitor>|1N4148|~#uH|10uH}
{R|R}{~|~#|1|10|1##}, {R|C}{~|~#|1|10|1##}: {<resistor>|<capacitor>}
<resistor>, <resistor>, <capacitor>
{Art.|Sec.|Rule|§|Art|art.|čl.} {~|~#|1##|10|11}({~|1|10|11|1#})({a|b|c|d|e|f|g|h|i|j|k|l|m|n|o|l|o|i}){,| <acronym>|.|}
{K|Q|R|B|N|}{x|}{a|b|c|d|e|f|g|h}{1|~}{+|}{ |, ~. |, 1~. }{K|Q|R|B|N|}{a|b|c|d|e|f|g|h}{x|}{1|~}{ O-O| O-O-O| 1-0| 0-1|}
{K|P|k|p|sl |inc |dec |yo, k|ssk, p}{1|1|10|~}, {K|P|k|p|inc |sl }{1|~}{, rep| to end|, |}{row ~#|row 1|row 10|}
{Bus|Tram|Line|Gate|Pier|Platform|Room|Linie|Gleis|Quai|Voie} {~|~#|1#|10|^~|^~#}{,|.| at <time>|}
<Word>{ol|il|on|ine|al|an|ox|lol|olol}{,|} {10|~0|100|~|0.5|1|20} {mg|g|ml|µg} {1-0-0|1-0-1|0-0-1|1-1-1|1x1|o.d.|b.i.d.|p.r.n.|po|daily}
{lib|lib|python3-|golang-|ruby-|r-}<word>{0|1|10|0b|1g|l|}{-dev|-0|-common|} {~.1#|~.0.1|1.0.~-1|1:~.10|0.10.1-1}
{<word>-|}{l10n|i18n|l10n}-{`|}`{`|}
{the|a|prefix|with|or|an|and|of} {0x|0X|0b|0o|0x<hex>|0d}{,| prefix| for|.|)| and| or|;}
{0x|0b|0o|0X} {for|and|or|means|,|is|stands}
{No|Nº|Ser.|Serial|S/N|SN|Lot|LOT|Batch|VIN|Chassis|Motor|Engine}{ no.| No|:|} <any><any>{<any>|-}<any><any><any>{<any>|}{<any><any>|}
{<any code>|<letters><figures>}, {<any code>|<letters><figures>}, <any code>
{-|+|±|}{0|10|1|~|~#|0.1|10.0|1.~}{ |}°{C|F|} {/|to|bis|at|-|–} {-|+|}{0|10|1|~|~#|10.1}{ |}°{C|F|}
{max|min|Max.|Min.|T|Temp.|temp}{:|.|} {-|+|}{0|10|1|~|~#|10.1|0.1}°{C|F|}
{Si|Na|K|Ca|Al|Ti|Fe|Li|Cu|Ba|In|Co}{2|3|}O{2|3|4|5|}{, |-|/}{Si|Na|K|Ca|Al|Ti|Li|Cl|Io|Co|Os}{O|O2|2O|2O3|Cl|I|I2|OH})"},
    {"receipts",
     uR"(<WORD> <WORD>{ <WORD>|} <sum>
<WORD> <WORD>{ <WORD>|} <sum>
<WORD>{ <WORD>|} {~|~#|1##|10|1}{ . | .|. |.}{##|#0|00}{ {~|~#}{ . | .|. }{##|#0|00}|}
<WORD> {~##G|~00ML|1L|10PK|1KG|~#G|10 PK|~X~|1.0L|0.5L|100G|~OZ|~LB|10PCS} <sum>
{1|~|10|0} <WORD> <WORD>{ <WORD>|} {1|~|10|0} <sum>
{1|~|10} {X|@|*|x} <sum> {<sum>|}
{NO|NO.|NO:|No|No.} {~|~#|1|10|~0|1#}{,|} {RUE|VIA|CALLE|AVENIDA|ULICA|} <WORD>{ ~/~| 1/1| ~| <WORD>|}
{COMPANY|GST|VAT|TAX|REG|USTID|SIRET|NIP}{ REG|}{ ID|}{ NO|. NO|NO|NO.}{:| :|.:|. :|.} {#########|## ### ###|########|0########|HRB #####}
{INVOICE|INV|RECEIPT|DOC|BILL|SLIP|ORDER|TABLE|CARD|TEL|FAX|CHEQUE|TILL|TRANS|TERMINAL|TXN|REF}{ NO|. NO|NO|NO.}{:| :|.:|. :|.} {<letters>-<figures>|<letters><figures>|<figures>|0{0|1}#####|1######|^^######}
{CASHIER|STAFF|SERVER|OPERATOR|HOST|USER|SOLD TO|BILL TO|SHIP TO|SALESPERSON|COUNTER|DRAWER}{:| :| -|} {<NAME>|<Name>|0{0|1}|1|10|<WORD>|<letters>0~}
{CO. LTD|LTD|INC|GMBH|LLC|S.R.L.|PTY LTD|PLC|S.P.A.|S.A.|SP. Z O.O.|D.O.O.|OY|AB}{ (######)| (HRB ######)|}
{<WORD> |}<WORD> {TOOLS|BOOKS|FLOWERS|HOTEL|CO LTD|& SONS|BISTRO|COFFEE|TRATTORIA|APOTHEKE|BOULANGERIE}
{SUBTOTAL|SUB-TOTAL|TOTAL|GRAND TOTAL|ROUNDING|CASH|CHANGE|TOTAL DUE|TOTAL TO PAY|TOTAL VAT|TOTAL PAID|BALANCE|DISCOUNT|AMOUNT}{:| :|} {$|€|£|}{<sum>|0.00|0.0#|10.00|100.00|1.00}
{GST|VAT|TVA|IVA|MWST|TAX|TOTAL} {(5%)|@ 20%|@0%|@ 10%|(10%)|(0%)|20.00%|10.00%|0%} {<sum>|0.00} {<sum>|0.00}
{THANK YOU|COME BACK SOON|NO REFUND|NO EXCHANGE|CUSTOMER COPY|MERCHANT COPY|OPENING HOURS|DATE OF ISSUE|E. & O. E.|E.&O.E.|C/O|O/P|B/O|PROOF OF PURCHASE|WITHIN ~ DAYS|TOLL FREE|ONLY|GOOD|ORDER ONLINE}{.|!|:|} {<WORD>|<WORD> <WORD>|}
{<day2>/<mm>/<year>|<day2>-<mm>-<year>|<day2>/<mm>/##|<day2>-<MON>-<year>} {<time>|<time>:##|<time> PM|<time>:00 AM}
{<day2>/<mm>/<year>|<day2>-<mm>-##} {<time>|<time>:##} {0###|#0##0|<figures>|CASHIER ~|TILL 01|POS 1}
{########|#############|40###########|0########|1#####0####} {<WORD>|<sum>} {<sum>|}
{SIZE|COLOUR|TYPE|ITEM|CODE|PLU|DEPT|LANE|STORE|REGISTER}{:| |#} {<letters><figures>|0{0|1}|<figures>|10|1|<WORD>}
<WORD> {ROLL|FOIL|OIL|SOIL|TOOL|BOLT|COLD|GOLD|WOOL|POLO|HOLDER|BOOK|FOOD|ICE|GINGER|OLIVE|COTTON|OVEN|OLD|ONION|COOKIES|CHOCOLATE|ROOM|DOOR|FLOOR|BOWL|BROCCOLI|MILK|TOFU|COLA|COGNAC|LIMONE|OLIO|POLLO|POMODORO|MOZZARELLA|KOHL|BROT|LOIN|SALMON} {<sum>|<WORD>|~##G}{ <sum>|}
{<WORD>|<WORD> <WORD>}{:| -|/|} <WORD>
{TEL|FAX|PHONE|MOBILE}{:| :|.|} {0### ######|01### ######|(0#) #### ####|0#########|+61 # #### ####}
{<WORD> |}{FLOOR|SHOP|BLOCK|UNIT|LEVEL|L1|NO} {~|10|1|0~|~^|1^}, <WORD> <WORD>
{#####|~####|10##0|~#000|#01#0} <WORD>{ <WORD>|}{, <WORD>|})"},
    {"dates",
     uR"(<day2><Mon><year>
<day2><MON><year>
<day2><MON>##
<day2>-<Mon>-##
<day2>-<MON>-##
<day2>-<Mon>-<year>
<day>-<Mon>-##
<day2>{-| |}{<MON>|<Mon>}
<day2> <Mon> <year>
<day> <Mon> <year>
<day> <Mon>. <year>
<day> <Month> <year>
<day> <Month> <year>
<day>. <Month> <year>
<day>. {~|1{0|1|2}}. <year>
<day>. {~|1{0|1|2}}. <year>
<day>. {~|1{0|1|2}}.
<day>.{<Month>|<Mon>|<Mon>.}{ <year>|}
<Month> <day>, <year>
<Month> <day>, <year>
<Month> <year>
<Mon> <day>
<Mon>. <day>, <year>
<Mon> ##
<Mon>-##
<Mon>'##
<Mon>/##
<MON> <day2>, <year>
<MON>-##
<MON> <year>
<Day> <day> <Mon>
<Day>, <day> <Month> <year>
<Day>, <day>. <Month>
<Day> <mm>/<day2>
<day2>/<mm>/<year>
<day2>/<mm>/<year>
<day2>/<mm>/##
<mm>/<day2>/##
<day>/~/##
<day2>.<mm>.<year>
<day2>.<mm>.<year>
<day2>.<mm>.##
<day>.~.<year>
<day>.~.
<day2>.<mm>.
<day2>-<mm>-<year>
<day2>-<mm>-##
<year>-<mm>-<day2>
<year>/<mm>/<day2>
<year>.<mm>.<day2>
20##<mm><day2>
<year>
<year>–##
<year>-<year>
<year>/##
{FY|CY|SS|WS|WiSe |SoSe |AY }20##
FY##
Q{1|2|3|4} {20##|'##|##}
Q{1|2|3|4}/20##
{1|2|3|4}Q##
{1|2}H 20##
H{1|2} 20##
{KW|W|Wk|wk.} {0~|1#|2#|3#|4#|~}
{late|early|mid|the|in the} {<year>s|19{0|1|2|3|4|5|6|7|8|9}0s}
{the|les années|die|i|anni} {'|}{1|2|3|4|5|6|7|8|9|0}0{s|er}
{1st|2nd|3rd|4th|10th|11th|20th|21st|30th|31st|<day>th} {of |}<Month>
{Mon|Tue|Wed|Thu|Fri|Sat|Sun}, <day2> <Mon> <year> <time> {+0{0|1|2}00|GMT|UTC|-0#00}
{of the|dated} {1st|10th|11th|21st|31st|~th} {inst.|ult.|prox.}
{c.|ca.|circa|um|vers|anno|Anno|born|b.|d.|†|*} <year>
{MFG|EXP|Exp.|BB|LOT|USE BY|BEST BEFORE}{:|} <day2>{ |/|.|}{<mm>|<MON>}{ |/|.|}{<year>|##}
<year> {г.|г|р.|год|року|г.)}
{1|2}#.{00|15|30} {Uhr|uur|h}
{am|vom|bis|ab|den} <day>. {Juli|Juni|Oktober|August|Januar}
{le|du|au} {1er|<day>} {juillet|octobre|avril|août}
{il|dal|al|l'}{ |}{1|11|8|10} {luglio|ottobre|aprile}
<day>. {I|II|III|IV|V|VI|VII|VIII|IX|X|XI|XII}. {19##|18##|20##}
<day>/{I|II|III|IV|V|VI|VII|VIII|IX|X|XI|XII}{-|/| }{19##|##})"},
    {"times",
     uR"(<time>
<time>
<time> {am|pm|a.m.|p.m.|AM|PM|Uhr|h|hrs|GMT|CET|uur|ч.}
~:{00|10|30}{am|pm}
~{am|pm}
1{0|1|2}{am|pm}
1{0|1|2} o'clock
<time>-<time>
<time> – <time>
{1|2|}#h{00|10|15|30|45}
{1|}# h {00|10|15|30}
{1|}# h
{0|1|2}#00 {hrs|hours|h|Z|UTC}
##:##:##.###
<year>-<mm>-<day2>T##:##:##{Z|+0{0|1|2}:00}
<year>-<mm>-<day2> ##:##{:##|}
<day2>/<mm>/<year> <time>{:##|}
<day2>.<mm>.<year> <time> {Uhr|}
{Open|Mon-Fri|Mo-Fr|Mo.-Fr.|lun-ven|Sat|Tägl.|Daily}: ~{.|:}00 {-|–|to|bis} {1|2}#{.|:}00
{~ min|1 h 10 min|10 min|100 min|~#'|1h 10m|~0s|10 sec|1 hr|24/7}
{Time|Uhrzeit|Heure|Hora|Ora|TIME}: <time>{:##|})"},
    {"sums",
     uR"({$|€|£|¥|US$|A$|C$|R$|Rs.|RM|S$|HK$|₹|₽|฿|zł}<sum>
{$|€|£|$|€|£}<sum>
{$|€|£|USD|EUR|GBP|CHF|Fr.|CAD|AUD|SGD|RM|Rs.|SEK|NOK|DKK} <sum>
{€|EUR|CHF|Fr.|kr|kr.|DKK|SEK|NOK} <comma sum>
<comma sum> {€|€|€|EUR|CHF|kr|kr.|Kč|Ft|zł|PLN|lei|руб.|р.|₽|грн|TL|₺|DM|F|Lit.|лв.}
<sum> {€|USD|EUR|GBP|$|TL}
<sum>
<sum>
<sum>
<comma sum>
<comma sum>
{$|€|£|}{~#|~|1##|10|100|~#0}.{#|0}{bn|m|k|M|B|K|mn|tn| billion| million|bn|m}
{$|€|£}{~#|~|10|100|1}{bn|m|k|M|B|K| billion| million|}
{~|~#|10|100},{#|0} {Mio.|Mrd.|Mill.|mln|mld|млн|млрд|M€|k€|Mio. €|mio. kr.|Md€}
{+|-|–|}{~|~#|0|10|1}.{#|##|0}{%| %}
{+|-|–|±|}{~|~#|0|10|100|1},{#|##|0} {%|%|‰}
<n>{%| %| per cent| Prozent}
({<sum>|<n>|$<sum>})
-<sum>
<sum>-
{$|£|€}{-|–}<sum>
CR <sum>
<sum> {CR|DR|Cr|Dr|T|A|B|*}
{TOTAL|Total|SUBTOTAL|Subtotal|Sub Total|Summe|SUMME|Gesamt|Total TTC|TOTALE|Totale|Totaal|TOTAAL|Razem|RAZEM|Итого|ИТОГО|ИТОГ|Celkem|Összesen|Yhteensä|Sum|SUM|Ukupno|Всього|Σύνολο|ΣΥΝΟΛΟ|TOPLAM} {:|} {<sum>|<comma sum>}
{Net|Gross|Netto|Brutto|VAT|MwSt|USt|TVA|IVA|BTW|Moms|DPH|НДС|ПДВ|ΦΠΑ|KDV|GST|ДДС|PVN} {10|0|1#|2#|6|7|19|21}{,0|.0|}{%| %}{:|} {<sum>|<comma sum>}
{<sum>|<comma sum>} {1|1|~|10} {<sum>|<comma sum>}
{<n>|1} {x|X|@|à|×} {<sum>|<comma sum>} {= |}{<sum>|}
{CASH|Cash|CHANGE|Change|BAR|Bar|Rückgeld|TOTAL DUE|Balance|BALANCE|Rounding|ROUNDING|Tip|Discount|Rabatt|Remise|Espèces|CB|Visa|VISA|Resto|CONTANTE} {<sum>|<comma sum>|0.00|-0.0#|10.00}
1{/2| 1/2| 1/4|½|¼}
{10|1|0|2}{/-|,--|,—|.-|.–}
Rs. {10|~#|100|~00|1000|1,0~0}/-
{from|ab|dès|only|nur|now|à partir de} {€|$|£|}{~|10|~9|~}{.99|,99|,90|.00|}
~ ¢
{10|~#}p
{£|}{~|1#|~##} {0|1|~|1#}s. {0|~|10|11}d.
{do.|do. do.|Do.|ditto} {~|10|1#} {0|1|~|1#} {0|1|~|10|11}
{~,###|10,###}.{##|00}.{##|00}
~#.###.###
~,###,###
~ ### ###
1 ton ~##)"},
    {"sizes",
     uR"(<n> <unit>
<n> <unit>
<n><unit>
<n><unit>
<decimal> <unit>
<decimal> <unit>
<decimal><unit>
{0|1|0|10}{.|,}{5|1|0|3|33|7|75|25|2} {l|l|l|L|ltr|Liter|litres|litri}
{1|10|~|~0|100|1000} {l|l|l|ml|L|Ltr.|cl|dl|hl}
{<sum>|<comma sum>} {l|l|l|kg|m}{,|.|;|} {<sum>|<comma sum>|<n>|<word>}
{0|1|10|~}{.|,}#{l|L|ml|cl}
{<n>|~.#}{ |}x{ |}{<n>|~.#}{ |}{mm|cm|m|px|in|l|ml|g|}
<n> x <n> x <n> {mm|cm|}
<n>×<n>
<n>{-|–| - | to }<n> {<unit>|}
{X|XX|}{S|L|L|L}
{2|3|4|5|6|10}X{L|L|S}
{S|M|L|XL|XXL}{/|, | - |-}{M|L|XL|XXL|3XL}
{Size|Gr.|Taille|Größe|Talla|Taglia|SIZE|Maat}{:|} {S|M|L|XL|10|1#|~#|~0|L/XL|10.5}
{M|A|B|DIN A|A}{10|~|0|1|1#}
{M|M|Ø|ø|R|G}{ |}{~|10|1#|~.#}{ x |x|×}{10|~0|~#|1.0|100}
{Ø|ø|⌀|d=|l=|h=|L=} {~|10|~0|100|1.0}{.#|}{ mm|}
{1/2|1/4|3/4|1/8|1 1/2|10|1#|~}{"|''| in.| inch|”}
{~|1#|10|5}'{10|11|~|0}"
{~|5|6} {ft|feet} {10|11|1|0} in
{±|+/-|~|<|>|≤|≥|≈}{ |}{<n>|0.#|0.0#|<decimal>}{ <unit>|}
{0|1|10|-1|-~#|~#}{ |}°{C|F|}
{1|10|~0|~|0}° {1|10|~0|0~}' {1|10|~0|0~}" {N|S|E|W|O}
{0.1|0,1|1.0|10|1} {mg|µg|g}/{l|dl|ml|kg|L}
{Vol.|Volume|Inhalt|Content|Contenu|Contenido|Inhoud|Füllmenge|Net wt.|Capacity}{:|} <decimal> {l|ml|L|kg|g}
{1:10|1:100|1:1000|1:50|1:1|1:0|1:~0 000|10:1}
{1|2|10|3} {EL|TL|Tasse|tbsp|tsp|cup|dl|oz|lb|l|c. à s.|msk|krm} <word>
{1.0|1.2|1.4|1.6|2.0|1.9}{ |}{l|L|TDI|TSI|i|D|T|V6|HDI|CDI}
{100|10|~0|1} {lm|lx|lux|lm/W|cd}
O-{ring|Ring} {~|10}x{1|~}
{~|1|}<fraction> {l|l|l|l|ml|cl|dl|kg|cup|cups|in|"|Std.|h|oz|lb|TL|EL|L|tbsp|tsp|m|l}
{~|1|}<fraction> {l|l|l|gal|pt} {<sum>|<comma sum>|€<sum>|£<sum>|<word>|<comma sum> €}
{<Word>|<word>|<Word> <word>}, {~|~#|1|10|~<fraction>|1<fraction>|0.5|1,5|~.#} {l|l|l|l|ml|kg|m|cm} {<sum>|<comma sum>|€<sum>|£<sum>|<comma sum> €|}
{~|~#|1|10|~<fraction>|1<fraction>|0.5|1,5|~.#}{ |}{l|l|l} {<Word>|<word>}{,|.|}
{~|~#|1|10|~#0|1,5|0.5}-l{-<word>|-<Word>| <word>|}
{~|~#|1|10|~#0|1,5|0.5} l{,|.|;|)|/h|/s|/min| /|}
{up to|max.|min.|ca.|approx.|bis zu|≤|≥|<|>|about} {~|~#|1|10|100|~#0|1,5|0.5} {l|l|ml|m|kg|%|°C|cm|lm}{,|.|}
{<n>|~#|10|100} % <word>
{0|0|10|1|100|~#}{pt|cm|px|em|mm|%|dpi|m|in|V|s|W|°}{,|;|.| <word>|})"},
    {"codes",
     uR"(^{0|1|~}
^{0|1|~}, ^{0|1|~}, ^{0|1|~}
{E|A|B|C|D|F|G|H|K|L|M|P|Q|R|S|T|V|X|Z}{0|1|0|10|01|00}{,|.|;|:|)|} {<word>|<letters><figures>}
^^^{-|}{0|1}{0|1|#}{#|-0##|/0##|}
{RTX|GTX|RX|GT|MX|HD|Arc|i3|i5|i7|i9|Xeon|Ryzen}{ |-}{10~0|20~0|30~0|40~0|1#####|1##0|~~00}{ Ti|G1|G7|X|U|H|K|}
^^^-{I|L|O|0|1|A}{0|1|~}{0|1|#}
<letters><figures>-<letters><figures>
{<word>|<Word>|<WORD>} <code letter>{0|1|~}{-<code letter>{0|1|~}|}{,|.|;|:|)|} {<word>|<letters><figures>}
{<WORD>|<NAME>}{-|_|}<figures>
{<word>|<part>}{0|1|~|01|~#}{,|.|:|)|]| =| -} {<word>|<part>}
<region code>
<region code> <region>
<region code>, <region code>, <region code>
<letters><figures>
<letters><figures>
<letters><figures><letters>
<letters>-<figures>
<letters>-<figures>
<letters>-<figures>-<letters>
<letters>-<figures>-<figures>
<letters> <figures>
<letters> <figures>
<letters>/<figures>
<letters>.<figures>
<figures><letters>
<figures>-<letters>
<figures>-<letters>
<figures><letters><figures>
<figures><letters><figures><letters>
<letters><figures><letters><figures>
<figures>-<figures>
<figures>-<figures>
<figures>/<figures>
<figures>.<figures>.<figures>
<figures>.<figures>
<figures>
<figures>
0<figures>
00<figures>
<letters><figures>/<figures>
<letters><figures>-<figures>
<letters>_<figures>
<WORD>-<figures>
<WORD><figures>
<WORD> <figures>
<Word>-<figures>
<Word> <figures><letters>
<letters>-<WORD>-<figures>
{INV|PO|SO|DO|RE|RG|KD|ID|ORD|SKU|ART|REF|REQ|TKT|DOC|LOT|SN|CR|IN|CI|IO|OI|BL|CL|IL|LO|OL}{-|-|/|}{20##|<year>|}{-|/|}{0|00|000|}<n>
{SN|S/N|Serial No.|P/N|Part No.|Model|MODEL|Type|Typ|Art.-Nr.|Art. No.|Item|SKU|Ref.|Réf.|Cod.|Kód|Арт.}{:| |: } {<letters><figures>|<figures>-<letters>|<figures>|<letters>-<figures><letters>|<letters><figures><letters><figures>}
{^|^^}{0|1|00}{~|#|#0}
{A|B|C|D|E|G|H|K|L|M|T}{0|1}{0|1|#}
{<letters>|<WORD>}{0|1|10|01|100|001|101|2000|3000|1000|500}{i|s|A|B|X|L||}
{Type|Class|Grade|Level|Zone|Group|Block|Unit|Box|Bay|Bin|Rack|Shelf|Row|Slot|Port|Pin|Gate|Hall|Halle|Room|ROOM|Raum|Zimmer|Salle|Suite|Apt|Apt.|Seat|Platz|Sitz|Wagen|Gleis|Platform|Stand|Exit|Line|Ligne} {^0~|^1#|~|~#|~0|1|10|1#^|~^|0~|^~0~|^.~#|~.0#|~.1#|100|101|110}
{RAL|HKS|Pantone|PANTONE|NCS S} {10##|~0##|~###|~##-^|1000}
{#|0x|&h|x'|\x|$|}<HEX><HEX>{<HEX>|}
{0x|0X|0x}{<hex>|<HEX>|<hex><hex>|<HEX><HEX>|~|1F|0F|10|0A|FF|00}
<hex><hex><hex><hex>{<hex><hex><hex><hex>|}
<hex><hex><hex><hex>-<hex><hex>-4#<hex>-{8|9|a|b}{0|1|a|e}<hex>-<hex><hex><hex><hex><hex><hex>
<HEX>:<HEX>:<HEX>:<HEX>:<HEX>:<HEX>
<HEX> <HEX> <HEX> <HEX> <HEX> <HEX>
{10|192|172|127}.{168|0|10|16|1#}.{0|1|10|1##}.{1|10|1##|0|2##}{/24|/16|:80|:8080|}
{10|~|0|1|2}.{0|1|#|1#|10}.{0|1|#|1#|10}
{v|V|v.|V|version |Version |Rev. |rev. |Release }{10|~|0|1|2}.{0|1|#|1#|10}{.{0|1|#|1#|10}|}
{1|2|~}.{0|#}{-rc1|~beta1|-alpha|b1|a0|rc1|.dev0|+dfsg-1|-1ubuntu1|-0ubuntu0.1|-1+deb11u1}
{1|0}{0|1}{0|1}{0|1}{ |}{0|1}{0|1}{0|1}{0|1}
{1|0}{0|1}{0|1}{0|1}{0|1}{0|1}{0|1}{0|1}b
{CD|DVD|LP|EP|MP|VIN|IMEI|EAN|UPC|PLU|GTIN|NSN|CAS|UN|EC}{:| |-|: |}{~#######|~####-##-#|10#####|~#####|00######|~###}
<any code>
<any code>
<any code>
<any code>
<any code>
<any code>-<any code>
{A|B|C|D|E|F|G|H}0#^ {~|1#|~##}/{00|02|10|#0}
<any><any><any><any>-<any><any><any><any>-<any><any><any><any>
<any><any><any><any><any>-<any><any><any><any><any>-<any><any><any><any><any>
<any><any><any> <any><any><any>
<any><any>-<any><any><any>
<any><any>
<any><any><any>
{WV|VF|JT|1F|1H|ZF|SB|TM|YV|KM|LR|SA|2T|3V}<vin><vin><vin><vin><vin><vin><vin><vin><vin>######
<small any><small any><small any><small any><small any><small any><small any>{<small any>|<small any><small any><small any>|}
<mixed any><mixed any><mixed any><mixed any><mixed any><mixed any><mixed any><mixed any>
<acronym>{-|}{##|~|###}
<letters>{0|1|#}<letters>{0|1|#}{<letters>|}
<Word> {<letters><figures>|<figures><letters>|<letters><figures><letters>} {<letters><figures>|~^|<n>|}
{Series|Serie|Model|Typ|Mk|Version|Class} {I|II|III|0|1|10|~|^~}
<hex>:<hex>:<hex>:<hex>:<hex>:<hex>
<hex>-<hex>-<hex>-<hex>-<hex>-<hex>
<hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex><hex>{<hex><hex><hex><hex>|}
#<hex><hex><hex>
<hex><hex><hex>{<hex>|})"},
    {"bank and trade",
     uR"({DE|DE|AT|CH|PL|NL|IT|ES|FR|BE|LU|LT|SI|HR|RO|HU|CZ|SK|PT|FI}{##|10|0#} #### #### #### #### ##{##|}
{DE|AT|CH|PL|ES|BE|HR|LT}################{##|####}
IT## ^ ##### ##### ############
IT##^######################
{GB|IE}## {LOYD|BARC|NWBK|HBUK|MIDL|AIBK|BOFI|^^^^} #### #### #### ##
NL## {INGB|RABO|ABNA|TRIO|SNSB|^^^^} 0### #### ##
NL##{INGB|RABO|ABNA|TRIO|SNSB}0#########
FR## #### #### #### #### #### ###
LV##{HABA|UNLA|^^^^}#############
{COBA|DEUT|INGB|RABO|BNPA|SOGE|LOYD|BARC|UNCR|POFI|ABNA|OKOY|NDEA|GIBA|RZOO|BELA|SOLA|COLS|HELA|BYLA|BCIT|POST|CRLY|CITI|OTPV|KOMB|BREX|INTE|^^^^}{DE|GB|NL|FR|IT|AT|CH|ES|FI|SE|NO|PL|US|IE|LU|RO|CZ|HU}{FF|2L|2A|PP|21|22|MM|XX|WW|2X|33|HH|51|BB|10|1L|P1|R1}{XXX|XXX|370|100|101|110|OPO|LIN|KOL|}
{BIC|SWIFT|Swift|BIC/SWIFT}{:|} ^^^^{DE|GB|NL|FR|IT|AT|CH|ES|IO|CL|IL|OM}{^^|^#|##}{XXX|}
{IBAN|BLZ|Konto|Kto.|Account No.|Acc. No.|A/C|Sort code|Kontonr.|Bankgiro|ABA|Routing}{:| |.: } {########|### ### ##|##-##-##|#### ####|######-#|10######|~########}
{ISBN|ISBN:|ISBN-13:|ISBN-10|ISBN 10:} {978-|979-|978|}{0|1|3|2|88|87|90|91}-{###-#####-#|####-####-#|##-######-#|###-#####-X}
{ISSN|eISSN} {0|1|2}###-###{#|X}
{doi:|DOI: |https://doi.org/|doi.org/}10.1{0|1|#}{0|#}#/{^.|`.|}{<word>|s#####-0##-0####-#|j.<word>.20##.0#.0##|<letters>#####}
{VAT|VAT No.|USt-IdNr.|TVA|P.IVA|P. IVA|NIP|ABN|GST No.|GST Reg|CIF|NIF|UID|CVR|Org.nr|KvK|BTW|IČO|DIČ|ИНН|КПП|ОКПО|ЄДРПОУ|ΑΦΜ|Reg. No.|Co. Reg.}{:| |.: | No: } {DE|GB|FR|IT|ATU|CHE-|NL|ESB|}{#########|###.###.###|10#######|### ### ###|0########|## ### ### ###|#########B01}
{HRB|HRA|RCS|SIREN|SIRET|EORI|DUNS|LEI|NACE|HS code|Zoll-Nr.|Tax ID|EIN|SSN}{:| } {#####|### ### ###|##-#######|###-##-####|~###.~#}
{Customer|Order|Invoice|Receipt|Kunden|Auftrags|Rechnungs|Bestell|Policy|Account|Reference|Ticket|Booking|Claim|Member}{-Nr.|nr.| No.| No| no.| #| Number| ID|nummer}{:|} {<figures>|<letters><figures>|<letters>-<figures>|20##-<figures>|10######}
{INVOICE|ORDER|RECEIPT|DOC|BILL|TABLE|TRX|CHECK|CASHIER|POS|TILL|STORE|STAFF|TERMINAL|SLIP|BATCH|TRACE|APPR|MEMBER|COUNTER}{ NO| NO.| #| ID|}{:| : | } {<figures>|0000<figures>|<letters><figures>|<letters>-<figures>|10####|0{0|1}}
{AID|TID|MID|TVR|TSI|ARQC|RRN|AUTH}{:| |: } {A00000000~1010|A0000000041010|########|0000008000|E800|0000000000|<HEX><HEX><HEX><HEX><HEX><HEX><HEX><HEX>}
{VISA|MASTERCARD|AMEX|Visa|EC-Karte|Kreditkarte} {XXXX XXXX XXXX ####|**** **** **** ####|************####|xxxx####|####})"},
    {"travel",
     uR"({LH|BA|AF|KL|IB|AZ|LO|LX|OS|SK|AY|DL|UA|AA|EI|FR|U2|W6|TK|LOT|KLM|IO|OK|QF|EK|QR|SQ} {~##|~###|0~##|10##|~0~}
{LH|BA|AF|KL|IB|AZ|LO|LX|OS|SK|DL|UA|AA|EI|FR|TK|EK}{~##|~###|0~##|10##}
{LHR|OSL|ORD|LOS|LIS|MIL|LIN|ORY|LYS|BLL|OTP|OPO|IST|IAD|IAH|SIN|KUL|FCO|BCN|DUB|EDI|GLA|HEL|LCY|LGW|LAX|MCO|OAK|BOS|SOF|VNO|ZRH|VIE|MUC|TXL|CGN|COL|BLQ|BIO}{-|–|/| - | → | }{LHR|OSL|ORD|LIS|LIN|ORY|OTP|IST|IAD|SIN|FCO|BCN|DUB|HEL|LAX|OAK|SOF|ZRH|MUC|CGN|BLQ|OPO}
{Seat|SEAT|Sitz|Siège|Row|ROW}{:|} {1#|2#|~|10|11|3#|0~}{A|B|C|D|E|F|K|}
{Gate|GATE|Terminal|TERMINAL|T}{ |: |}{~|^~|^~#|^10|1|10|^1|E}
{PNR|Booking ref|Buchungscode|Record locator|Confirmation|Booking code|BOOKING REF|Code}{:|} {<code letter><code letter><code letter><code letter><code letter><code letter>|<code letter>#<code letter>#<code letter><code letter>|<code letter><code letter>#<code letter>#<code letter>|#<code letter><code letter><code letter>##}
<code letter>#<code letter><code letter>#<code letter>
{ICE|IC|EC|RE|RB|S|U|RJ|TGV|IR|EN|Bus|Tram|Linie|Line|Route|N} {10|~|~#|~0#|1##|10##}
{S|U|M|A|B|E|N|D|L|RE|RB}{1|10|~|~#|1#|~0}
{A|B|M|E|N|D|I}{-|}{1|10|~|~#|~0|40|101}
{I-|US |US-|Route |Hwy |SR-|SR }{10|~#|~0|101|40}
{M|B|HH|K|KA|LB|L|OS|OL|OG|IN|IL|LI|LIP|KO|DO|WI|GI|SOL}-{^|^^|IO|OI|LO|OL} {~|~#|~##|~###|10|100|101|1000|1}
{^^|OX|LO|LD|BD}{0|1|2|5|6}# ^^^
{^^|FO|BL}-{###|10#|0##}-^^
^^ ### ^^
{##-^^^-#|#-^^^-##|^^-###-^|##-^^-^^}
#### ^^^
{W|WA|WI|PO|KR|GD|LU|BI|OP} {#####|####^|10###|1###O}
Room {^0~|^1#|10~|~0~|~1#|^.~#|^10}
{Level|Floor|Etage|Stock|Level|L|LG|UG|EG|OG|1. OG|2. OG|3. OG|1.OG}{ |}{~|1|10|0|}
{1|2|3|10} {Erwachsene|adults|adultes|nights|Nächte|pers.|pax|Kinder|bags})"},
    {"addresses",
     uR"(<postcode>
<city> <postcode>
{1|~}###{ |}{^^|AB|LO|LL}
{1|~}{0|1|#}{0|1}# ^^{ <city>|}
{K|L|M|V|H|T|E|J|G}{0|1|~}^ {0|1|~}^{0|1|~}
{^|D|T|A}{0|1|~}{~|#} ^#^#
{#####|1####|10###|~0###|01###} <city>
{#####|1####|10###|~0###|01###|~0~10} <city>
{D|A|CH|F|I|L|B|DK|SE|FI|PL|CZ}-{#####|1###|10##|~0###} <city>
{##-###|00-###|10-###|## ###|1## ##|10# ##|### ##|110 00} <city>{ ~|}
####-### <city>
{LV|LT|MD|AZ}-{1###|10##|0####} <city>
<city>, {AL|CA|CO|FL|ID|IL|IN|IA|LA|MO|NY|OH|OK|OR|RI|SC|TX|WI|DC|HI} {#####|0####|1####|10###|#####-####|~0#1#}
<city> {NSW|VIC|QLD|WA|SA} {2###|3###|~0#0}
<street> {~|~#|1#|10|1##|10#|~#^|~a|~#/~|~-~|1}
<street> {~|~#|1#|10|1##|10#|~#^|~a|~#/~|1}, {#####|1###|10##|##-###} <city>
{~|~#|1#|10|1##|10#|~###|10##|~^|1} <street>
{~|~#|1#|10|1##|10#|~#,|11,|1,} <street>, <city>
{No|NO|No.|NO.|Lot|LOT|Unit|UNIT|Flat|House|#}{ |. |}{~|~#|1#|10|1##|10#|~#-~|11}{,|} <street>
{P.O. Box|PO Box|P.O.Box|P.O. BOX|PO BOX|Postfach|Box|B.P.|BP|CP|C.P.|Apdo.|Skr. poczt.|Postbus|а/я|P.O.} {~|~#|10|1##|10#|~0~|10##|~##|~ ## ##}
{c/o|c.o.|z. Hd.|Attn.|Attn:|Att.|À l'att. de} <Name>{ <Name>|}
{<Name> |}{Tower|House|Plaza|Mall|Centre|Center|Building|Bldg|Haus|Hof|Villa}{ ~| <roman>| 1|}, {~#/F|1#th Floor|1st Floor|Level 10|Floor 1|L1|L10|10/F|Etage 1|1. Stock|2ème étage}
{Tel|Tel.|TEL|Phone|Fax|FAX|Tél.|Téléphone|Telefon|Mobile|Mobil|Handy|Τηλ.|Тел.|тел.|T|F|M|Ph}{:| |: } {<phone>|<phone>}
<phone>
<phone>
<part>{.|_|-|}<part>@<host>
{info|sales|office|hello|mail|kontakt|contact|support|billing|hallo|post|noreply|no-reply|email|ol|il|io|o.<part>|l.<part>|i.<part>}@<host>
{E-Mail|Email|E-mail|E-MAIL|Mail|e-mail}{:|} {<part>|`.<part>}@<host>
<host>
{http|https|http|https}://<host>{/|/<path>|/<path>.<extension>|}
{https://|http://|}{<host>}/<path>?{id|q|l|page|lang|oid|url|list}={<figures>|<part>|10|1|0}
{/usr|/etc|/home|/var|/tmp|/opt|~|.|..|/usr/local|/lib|/bin}/<path>{.<extension>|}
{C|D}:\{Program Files|Windows|Users|<Word>|Tools}\<part>{\<part>|}.<extension>
{<part>|<Word>|<word>_<word>|<word>-<figures>|IMG_####|DSC0####|img_0##|scan00##|<Word> 1|report_20##|file10}.<extension>
{@|#}<part>{_<part>|<figures>|})"},
    {"phones and random codes",
     uR"(<any code>
<any code>, <any code>
<any code>{-| }<any code>
{<any>|#}<any><any><any>{-| }<any><any><any><any>{-| }<any><any><any><any>
{<word>|<Word>|No.|ID|<WORD>} <any code>{,|.|} {<word>|<Word>|<WORD>}
<phone>
{Tel|Fax|Tel.|Phone}{:|} <phone>
{+1|1|} ({2|3|4|5|6|7|8|9}{0|1}#) ###-####
1-800-{###-####|<WORD>})"},
    {"program",
     uR"({on|is|get|set|i|my|has|to|by|the|}<Word>{Id|Id|ID|Ids|Info|Index|IO|Item|Url|List|Old}{()|,|;|:|.| = <part>|}
<joinedName>
<joinedName>{()|(0)|(i)|.<joinedName>| = <joinedName>;|,|;|}
<word>-{0|1|~}.{#|1#|0}.{#|1#|0}{.tar.gz|~rc~|-~|.zip|} <word>
-{l|1|O|O1|O2|O3|O0|Os|I|i|L|o|0|l|ll|la|al|xzf|lm|lz|h|v|f|n|`|^}
{ls|tar|gcc|g++|cc|ps|wc|grep|find|ssh|curl|cut|sort|ln|cp|rm|mv|df|head|tail|make|perl|ip|kill|chmod|sed|tr|uniq} -{l|1|O2|O0|I|i|L|o|0|l|ll|la|al|xzf|lm|ln|il|rl|`|n1|n 10|c1|10|9}
{gcc|g++|clang|cc} {-O2|-O0|-O3|-O} {-I.|-Iinclude|-I/usr/include|-L.|-L/usr/lib|} {-lm|-lz|-lssl|-lpthread|-o <word>|-l<word>|}
--{<word>|<word>-<word>|level|color|all|long|quiet|log|include|only|no-<word>|old|silent|pool}{=<figures>|=<word>|=0|=1|=10| 1| 10|}
{<part>|<part>_<part>|i|n|x|j|k|l|lo|hi|col|val|idx|pos|total|lo|il}{ = | == | += |=| != | < | > | <= |: }{0|1|10|100|-1|0.0|1.0|0x<hex>|~#|<part>|None|NULL|nil|null|False|0L|1L|10L|0l|1e-10|0b101|0o17|'0'|"0"|l|i|1e5|0.01|1.0f|10u|'l'}{;|,|}
for ({int |}{i|j|l|k} = {0|1}; {i|j|l|k} < {10|n|~0|100|<part>|l}; {i|j|k|l}++)
for {i|j|l|k|x} in range({0, |1, |}{10|n|~0|100|len(<part>)|l}):
{if|while|elif|return|assert|until} {(|}{!|not |}<part>{ == 0| == 1| > 0| < 10| is None| != 0| >= 1|.is_null()|[0]|[1]|()| == "l"}{)|:|;|}
<part>[{0|1|i|j|l|10|-1|i+1|i-1|:10|0:10|1:|n-1}]
<part>[{0|1|i|l}][{0|1|j|10}]
<part>{_<part>|_<part>_<part>|}({|0|1|i|l|10|0, 1|<part>|<part>, 0|1, 10|x, 0.1|"<word>"|self|i, l}){;|}
<part>.<part>({|0|1|i|<part>}){;|}
<part>_<part>
<part>_<part>_{id|0|1|old|list|l|10|col}
{is|to|do|get|set|init|load}{<Word>|<Word><Word>|ID|URL|SQL|IO}{()|}
<Word>{<Word>|Error|List|IO|Pool|Loader|Impl|Util|Tool|Iterator|Id|ID|Null}{()|}
<WORD>_<WORD>{_ID|_0|_1|_OK|_IO|_NULL|_10|_OLD|_ALL|}
{sha1sum|sha256|sha1|sha512|md5sum|md5|base64|utf8|UTF-8|utf-8|latin1|ISO-8859-1|iso8859_15|i18n|l10n|a11y|k8s|log10|log1p|exp10|atan2|ln|sin|int32_t|uint8_t|uint16_t|int64|float32|long long|size_t|strlen|malloc|calloc|printf|scanf|fopen|stdio.h|stdlib.h|ioctl|lxml|sqlite3|libc6|libssl1.1|gtk+-3.0|python3.10|python3|lib32|x86_64|i386|i686|amd64|ARM64|eth0|lo|wlan0|sda1|tty0|ttyS0|hda1|/dev/null|/dev/sda1|/dev/tty10|localhost|root|COM1|LPT1|IOError|OSError|ValueError|EOF|EOL|O(n)|O(1)|O(n log n)|O(n²)|O(log n)|a1|x1|y0|x0|i1|i0|p0|t0|t1|L1|L2|R0|R1|R10|C1|D0|D1|A0|A10}
{x|y|a|b|p|q|t|u|v|r|i|l|e|f|k|w|z|X|Y|L|R}{0|1|10|_0|_1|_i|_l|01|11}{, {x|y|l}{1|2|_1}|}
#include <{stdio|stdlib|math|iostream|<word>|<word>_<word>|ctype|limits}{.h|.hpp|}>
{int|float|double|char|long|bool|const int|unsigned|auto|let|var|local|static int|val} {*|}<part>{_<part>|} = {0|1|10|100|0.0|1.0|{}|NULL|false|"<word>"|'l'|<part>|[]|0x10|~#}{;|}
{SELECT|select} {*|<part>|<part>, <part>|COUNT(*)|id} {FROM|from} <part> {WHERE|where} {id|<part>|l_id|col1} {=|>|<|!=} {0|1|10|'<word>'|100|~#}{ LIMIT 10| LIMIT 1| limit 1|;|}
<{<part>|li|ol|ul|td|col|html|title|label|h1|h2|tbl}{ id="<part>"| class="<part>"| lang="it"| colspan="10"| width="100%"|}>{<word>|<Word> <word>|10|1|0}</{<part>|li|ol|ul|td|h1}>
"{<part>|id|url|total|list|lol|col|level|il|l}": {"<part>"|0|1|10|null|false|0.1|[0, 1]|~#|{}}{,|}
{$|%|@|&}{<part>|ENV|HOME|0|1|l|i|IO|ARGV|10}{{0}|[0]|[1]|}
{sudo |}{apt|apt-get|pip|npm|yum|dnf|cargo} install {<part>|<part>-<part>|lib<part>~|python3-<part>|lib<part>1|lib<part>-dev}
{'<word>'|"<word>"|‘<word>’|“<word>”|'<part>'|"<part>"}{,|:|)|]|.| <word>|}{ '<word>'| "<word>"| '<part>'|}
{(|[|}'<part>', '<part>', '<word>'{)|]|}
{chmod|umask} {0|}{644|755|100|600|700|111|022|001|010} <path>
{f|g|h|y|φ|I|l}({x|0|1|t|l|i|n|10}) = {0|1|x + 1|10x|x² + 10|1/x|ln x|0.1|l|∑|∫}{;|}
{=|}{SUM|SUMME|SOMME|IF|AVERAGE|ROUND|INDEX|VLOOKUP|COL|SUMIF|SOLL}({^1|^~}:{^10|^~#|^100|$^$10}){;0)|)|}
{Error|ERROR|Fehler|Exit code|errno|status|HTTP/1.1|HTTP/1.0|code|line|Line|col}{ |: }{0|1|10|200 OK|404|~##|500|0x80#0#0##|100|101}
[{0|1}#:##:##] {INFO|ERROR|LOG|ALL|OK}: {<word>|<part>|0 {files|errors|lines}|10 <word>}
{0|1|~|10|~#} {files|errors|rows|bytes|lines|warnings|failed|total|tests}{,|}
{ls|cp|mv|rm|cat|ln -s} <path>{ <path>|}
{./|sh |bash |}<part>.sh{ -`| --<word>| <path>|}
{1|0|10|100|~#|~}{l|L|UL|u|f}{;|,|)|}
0x{<hex>|<hex><hex>|<HEX><HEX>}{;|,|)|}
0b{1|0|10|11|01}{1|0}{1|0}{;|,|)|}
{~|1}e{~|1#|10|-~|-10|+10|0~}{;|,|f|}
{return|yield|print|echo|assert} {0|1|10|-1|i|l|!<part>|null|NULL|nil|0.0|i + 1|n - 1|<part>|<part>[0]|"<word>"|false}{;|}
{<part>|x|i|n} {+=|-=|*=|/=|=|:=|<-} {0|1|10|2|i|l|1.0|0.5|<part>}{;|,|}
{x|y|a|b|k}{1|2|0} {+|-|*|/} {x|y|a|b|k}{1|2|0}{;| / 10|}
{mov|add|sub|ld|st|lw|sw|li|jmp|cmp|xor|push|pop|call|bl|ldr|str} {eax|r0|r1|r10|al|bl|cl|x0|x1|sp|a0|l0|o0|i0}, {eax|r0|r1|r10|al|0|1|10|[sp]|#0|#1|0x10|$0|$1|l1}
{for|foreach|while|when|where|let|with} {l|i|o|x|line|item|col} {in|of|from|:|=} {l|0..10|1..n|<part>|lines|items|cols|lists|1:10|0:n}{:| do|)|}
{color|background|border|margin|padding|width|height|font-size|line-height|opacity|z-index|left|top|flex}: {0|10px|1px solid #<hex><hex><hex>|100%|0 auto|1em|1.0|0.1|#<hex><hex><hex>|#000|#101010|0 0 10px|bold 10pt|1|10}{;|}
{0|1|10|~#}{: | => | -> |, }{"<part>"|'<part>'|<part>|0|1|l|I|O}{,|;|}
{#|//|--|/*} {<word> <word>|TODO|<Word> <word> 1|i <word>|0 = <word>|1 = <word>|list of <word>})",
     true},
    {"science",
     uR"({H2O|CO2|CO|O2|O3|NO2|NO|N2O|SO2|SO4|H2SO4|HCl|NaCl|NaOH|KOH|Al2O3|Fe2O3|SiO2|TiO2|CaCO3|CaO|MgO|H2O2|HNO3|H3PO4|NH4Cl|NaHCO3|Na2CO3|CH3OH|C2H5OH|C6H12O6|C12H22O11|CCl4|CHCl3|AlCl3|FeCl3|KI|KIO3|HI|I2|Cl2|HClO|HOCl|NaOCl|ClO2|LiOH|LiCoO2|POCl3|SOCl2|BaSO4|AgNO3|ZnO|CuSO4|Cu2O|PbO2|ZrO2|MoS2|V2O5|P2O5|K2O|N2O4|OH|COOH|CH3COOH|EtOH|MeOH|DMSO|NOx|SOx|CO2e|ITO|OsO4|InCl3|IrO2}
{CO2|H2O|O2|CO|O3|NO2|CO₂|H₂O}{ emissions|-Emissionen|-Ausstoß|-neutral| footprint| levels|-uitstoot|}
<organic>
<organic>
<element><count><element><count>
<element><count><element><count>
<element><count><element><count><element><count>
<element><count>({OH|SO4|NO3|PO4|CO3|CN|ClO4|CH3|IO3}){~|}
<element><count>O{~|}
{#|1#|2#|1##}{C|H|I|In|O|Co|Tl|U}
{P|I|C|F|R}{-|}{1|2|3|4|6}{/m|/n|/a|}{mm|cm|nm|c|}
{Na|K|Ca|Al|Cl|Li|Mg|Fe|Cu}{+|2+|-|3+|²⁺|⁻}
{Al|Cl|Li|Tl|Ti|O|Si|In|Fe} {(II)|(III)|(I)|(IV)|{1|~}0 %|~.#%}
{IL|TNF|COX|MMP|GLUT|HLA|CD|IGF|TLR|miR|Bcl|HIF|ICAM|PD-L|SOX|OCT|FOXO|LOX|SOD|COL1A|COL|CYP1A|TP|BRCA|MIP|IFN|NFκB|LOC|OR1|KIR|ILK|ALOX|H1N|H5N|HIV|IgG|IgM|IgA|GLO|SLC~A|p|ERK|JAK}{-|}{1|10|~|1#|1β|1A|2|6|8|1R}{α|β|}
{n|N|p|P|r|R²|df|t|F|z|d|k|α|β|χ²|OR|HR|RR|CI} {=|<|>|≤} {0.0#|0.00#|0.#|~#|1.#|10|0.01|0.001|.0#|<0.001|1.0|100|0}
{95% CI|CI|95 % CI|IC 95 %}{:|} {[|(|}{0|1|~}.##{–|-|, | to }{1|0|~}.##{]|)|}
{~|1|10}.{0|#}{ ± | +/- |±}{0|1}.{0|#}{#|}
{~.#|1.0|1}{ × | x |·}10{-|−|}{~|1#|10|}
{1|~|0}.{0|#}{0|#}{E|e}{-|+|}{0~|10|1#}
{~|1|10}.{0|#}#
{~|1|0}{.|,}{0|#}#{ }{~|1|0}{.|,}{0|#}#{ }{~|1|0}{.|,}{0|#}#
{NGC|M|HD|IC|HIP|LMC|Mk|Messier|PSR} {~0~|~###|10#|1|~#|10}
{ICD-10|ICD|Code|Dx|Diagnose}{:|} {E1{0|1}|I10|I1#|O1#|M10|J0#|L10|O##|I2#|Z0#|^##}{.#|.0|.1|}
{I10|I21|I50|O10|O80|L40|L10|E10|E11|J10|K21|Z01}.{0|1|~}
{1|~|0}-{0|1}-{1|0}{-0|}
{10|~|~0|100|1|0.5|0,5|~00} {mg|µg|IU|I.E.|ml|IU/l|U/l|mmol/l|mg/dl|g/dl|IE} {i.v.|i.m.|p.o.|s.c.|b.i.d.|t.i.d.|oral|daily|tgl.|1x tgl.|}
{Na|K|Cl|Ca|LDL|HDL|ALT|AST|TSH|Hb|Glucose|Cholesterol|Chol|CRP|INR|WBC|RBC|PLT}{:|} {1##|~.#|~#|10#|0.#|0.01|<0.1}{ {mmol/l|mg/dl|U/l|g/l|/µl}|}{ {~.#|0|10}{ - |-|–}{~.#|10|100}|}
{pH|pKa|Rf|E°|λ|T|V|U|I|R|P|Q|L|C|l|m|v|a|g|E|U0|I0} {=|≈|:} {~.#|10|0|0.1|1.0|~0|100|9.81|10,0}{ {V|A|Ω|W|m|l|mA|m/s|N|K|mm|H|F}|}
{0|1} {≤|<|=|>} {i|x|n|l|t|x1} {≤|<} {1|10|n|∞|l}
{sin|cos|tan|log|ln|lim|exp|log10} {0|1|x|10|α|(0)|(1)|2x|θ} {= {0|1|10|∞|-1}|}
{PA6|PA|POM|PVC|PTFE|ABS|PLA|PET|PETG|HDPE|LDPE|POLYESTER|COTTON|WOOL|AISI|SAE|EN|X~CrNi|St|S355J0|S235J0|EN AW|1.4301|1.0038|1.~###|C10|C45|CuZn|AlSi10Mg|AlMg|GG-|GJL-}{ |-|}{304|316L|10~0|1010|~0|~|10|6061|11|~##|}
{IP|IK}{~~|10|~0|20|68|0~|X0}
{%|}{I|Q|M}{0|1|~|1#}.{0|1|~}
{EN|DIN|ISO|IEC|EN ISO|DIN EN|ASTM|UL|BS|ANSI|GOST|ГОСТ|NF|UNE|UNI|ISO/IEC|VDE|DIN ISO} {9001|900~|14001|27001|~###|10##|60601-1|~0~|61010|10110|^~#|D ~0#|1}{:20##|-1|-10| A1|}
{100|~0|10|1} {kΩ|Ω|µF|nF|pF|mH|µH|V|W} {±|}{1|10|5} %
<Word> <word> {L.|L.|(L.) ^.|L., 17##}
<Name> ({~##|1###|10#0|~0#} {m|ft|m ü. M.|m a.s.l.})
{1|2|3|5} {x|×} {0,75|1,5|1.5|2.5|10|16} mm²
{IC|R|C|D|Q|U|L|J|TP|LED|SW|CN|IO|GPIO|DIO|AI|DI|DO|AO|PIO|LO}{1|0|10|~|~#|10~|01}
{LM|NE|BC|BD|IRF|IRFZ|TL|OPA|ATmega|STM32F|PIC16F|LT|MAX|TIP|OC|OA|IL|MOC|ICL|AD|CD40|74HC|74LS|1N|2N}{~##|~#|1#|10|~###|01|4148|4001|084|081}{N|C|P|A|D|L|}
{Fig.|Abb.|Tab.|Table|Eq.|Gl.|Ref.|Figure|FIG.|Рис.|рис.|Obr.|ábra|Rys.} {~|~#|10|1|(~)|~a|1.1|~.~|<roman>|S1|S10|A1|^.~|1l|1i}
{a|of|in|and|mit|%|von|de|di|,} {K2O|Na2O|Li2O|N2O|Cu2O|Ag2O|H2O|D2O|Cl2O|P2O5|K2O|Al2O3|B2O3|Fe3O4|Mn3O4}{,|.|;| and| <word>|})"},
    {"medicine",
     uR"(<diagnosis>
<diagnosis>{,|;| und| and| +|/} <diagnosis>
<diagnosis>{-|–}<diagnosis>
<diagnosis> <Word> <word>
<diagnosis>{:| -| –} {<word>|<Word>|<Word> <word> <word>}
(<diagnosis>)
<word> (<diagnosis>){,|.|;|} <word>
<word> (<diagnosis>), <word> <word> (<diagnosis>), <word> (<diagnosis>)
{Diagnosis|Diagnoses|Diagnosen|Diagnose|Diagnostic|Diagnóstico|Diagnosi|Rozpoznanie|Diagnóza|Диагноз|Tanı|ICD-10|ICD|МКБ-10|Dx|Code}: {<Word> <word>|<word>|<word> <word>|} {(<diagnosis>)|<diagnosis>|[<diagnosis>]}{, <word> (<diagnosis>)|.|}
<word> ({1##|~##|~#}.#)
<word> ({1##|0##|~##|~0#|~#|1#})
{1##|~#|~##}.# {<word>|<unit>|{1##|~#|~##}.#}
{p|c|yp|}T{1|2|3|4|0|is|1a|1b|2a}{ |}N{0|0|1|2|X|x}{ |}M{0|0|1|X|x}{ G~| R0| L0 V0 R0|, <word>|}
{SpO2|SaO2|PaO2|pO2|pCO2|FiO2|O2|VO2|HbA1c|FEV1|BMI|IOP|INR|IgG|IgE|IgA|GFR|ICU|IVF|MRI|ICP|IOL|TIA|STEMI|MI|COPD|LDL|AV I°|NYHA II|NYHA III|CKD 1} {~#|1##|~.#|~#%|~#.#|<word>|~#/~#}{,|;|.|}
{<Word>|<Word>in|<Word>ol|<Word>il} {~|1|10|~0|100|0.#|0,#|1,000} {mg|ml|IU|IE|µg|mcg|g|UI|ME}{,|/ml|/d|} {i.v.|i.m.|oral|1-0-1|0-0-1|1-0-0|1 x 1|<word>|daily|nocte|o.d.})"},
    {"numerals and titles",
     uR"({Vol.|vol.|Volume|VOL.|Vols.|Bd.|Band|t.|T.|tome|Tome|Tomo|tomo|Deel|Teil|Part|PART|Pt.|Part.|Liv.|Lib.|Buch|Book|BOOK|Chapter|CHAPTER|Chap.|chap.|Ch.|Kap.|Kapitel|Cap.|cap.|Capítulo|Chapitre|CHAPITRE|Act|ACT|Acte|Akt|Scene|SCENE|Sc.|Canto|Plate|PLATE|Pl.|Taf.|Tafel|Section|Sect.|Abschnitt|Anhang|Anlage|ANNEX|Annex|Annexe|Appendix|APPENDIX|Article|Title|Titel|Titre|TITLE|Phase|Type|Typ|Stage|Class|Grade|Grad|Klasse|Group|Level|Figure|Том|том|Глава|ГЛАВА|Часть|ч.|розділ|Розділ|част|Τόμος|Díl|Rozdział|rész|Book} <roman>{.|,|:|)|}
<Name> <roman>{.|,|'s|}
{World War|WORLD WAR|Weltkrieg|guerre mondiale|Type|Type|Mark|Mk|Mk.|Apollo|Gemini|Rocky|Windows|Golf|Saturn|Soyuz|Zone|Diabetes Typ|Hartz|Sozialgesetzbuch|SGB|Bundesliga|Liga|Part|Phase|Basel|Kyoto|Solvency|Mach|Level|Pentium|Apple|Xbox|Playstation|Dragon|World} {I|I|II|II|III|IV|V|X|VII|1|2|10|One|0}
{I|II|III|IV|V|VI|VII|VIII|IX|X|XI}{.|)|:| –| -|,} {<Word>|<Word> <word>|<WORD> <WORD>|<word>|<Name>}
{I|II|III|IV|V|VI|VII|VIII}{.~|.1|.10|-~|/~|/20##|a|b|/II|, 1}
(<roman>)
(<small roman>)
{I|II|III|IV|A|B|C|~|1|10|11|1#}.{~|1|10|11|1#}.{~|1|10|11}{.|} {<Word>|<Word> <word>|<Word> <word> <word>|<WORD>}
{section|Section|Abschnitt|chapter|Teil|Part|point|see|vgl.|Sec.|§|kap.} {I|II|III|IV|A|~|1|10}.{~|1|10|1#}{.~|.1|.10|}{,|.|)|;| of| and| und|}
{~|1|10|11|1#}.{~|1|10|11|1#}{, |; | |–}{~|1|10|11|1#}.{~|1|10|11|1#}
<small roman>{.|)} <Word> <word>
{p.|pp.|S.|s.|стр.|с.} {<small roman>|~#|1##|10|11|10–1#|~0–~1|1#1, ~#|l}{.|,|}
{I.|II.|III.} {Allegro|Andante|Adagio|Allemande|Largo|Presto|Gigue|Lento|Finale|Introduction|<Word>}
<roman>
<roman>.
<roman> {века|век|век.|ст.|столетия|века.|век,}
{XIX|XVIII|XX|XVI|XVII|XII|XIII|XI|XXI}{e|ème|. Jh.|th century| secolo| wiek| w.| század| века| век| ст.| siècle| siglo| century|. yüzyıl}
{siglo|secolo|século|saec.|século} {XIX|XVIII|XX|XVI|XVII|XII|XIII|XI|XXI|I|II}
{§|§§|Art.|art.|Sec.|sec.|Section|Article|Artikel|Art|artt.|čl.|ст.|п.|член|Άρθρο|artículo|artigo|par.|cl.|Clause|Rule|Reg.|Nr.|No.|Ziff.|Rn.|Tz.} {~|~#|1##|10|11|~#a|1{0|1}(1)|~(1)|~#.1|~ (~)}{ {Abs.|al.|(|par.|odst.|ust.|Absatz|lit.|para.|ч.|п.|subs.} {1|2|~|10|l|I|i|a}{)|}| {S.|Satz|Nr.|No.} {1|2|10}|}{ {BGB|StGB|GG|HGB|AO|EStG|UStG|ZPO|OR|ZGB|GmbHG|SGB I|SGB II|SGB X|C.C.|C.P.C.|c.c.|c.p.|DSGVO|GDPR|InsO|BauO|LBO|TMG|KUG|UrhG|TKG|Abs. 1 S. 1 lit. f DSGVO}|}
{BGBl.|GVBl.|RGBl.|BGBl|ABl.|GBl.} {I|II|III|I|I} {S.|Nr.|20##, |19##, } {~##|1##|10##|~}
{OJ|ABl.|JO|GU|DO|Dz.U.|Úř. věst.|ABl. EU} {L|C|Nr. L|n° L|L|no. L} {~##|1##|10#|~|1}, {<day>.<mm>.<year>|<day2>.~.<year>}, {p.|S.|s.|str.} {1|~|~#|10}{)|.|}
{(EU)|(EC)|(EG)|(CE)|(EU) No|(EG) Nr.|(CE) n°|(UE) n.º} {~##|10##|~###|1##|1}/20{0|1|2}#
{C|T|F}-{~##|10#|1|~0~}/{0|1|2|9}#
{I|II|III|IV|V|VI|X|1|2|10|1 O|2 O|10 O|7 L|12 L} {ZR|ZB|StR|AZR|B|R|O|C|K|BvR|BvL|OWi|ARs|Kart} {~##|10#|~|1}/{0|1|2|9}#{ {R|L|KR}|}
{~|10|1#|~##|100} {U.S.|F.2d|F.3d|U.S.C. §|C.F.R. §|S. Ct.|Cal. App.|N.E.2d|L. Ed.|WL|Ill.|So. 2d} {~##|10#|1|~###|110}
[{19|20}##] {EWCA Civ|UKHL|AC|QB|EWHC|UKSC|1 AC|2 All ER|1 WLR|EWCA Crim|IRLR|ICR|OJ|1 Lloyd's Rep} {~##|10|1#|1}
{Loi|loi|Décret|D.Lgs.|Legge|L.|Ley|Lei|Decreto|Закон|Zákon|Zakon|ustawa} {n°|n.|nº|№|č.|br.|Nr.|nr} {~##|10#|~#-~##|10|1}{/|-| du |/}{19##|20##}
{Op.|op.|Opus} {10|~|~#|1##|11|1#0|101}{,|} {No.|Nr.|n°|no.} {1|2|10|~|11}
{BWV|KV|K.|Hob.|D.|RV|HWV|WoO|Wq|WoO|L.|S.|H.|R.|Hob. I:|Hob. XVI:} {~##|10#|1|~#|10|100}
{1|2|I|II|3}{.|} {Samuel|Kings|Kor.|Cor.|Corinthians|Mose|Könige|Petr.|Peter|John|Joh.|Tim.|Sam.|Chronicles|Petrus|Царств|Ин.|Кор.} {1|10|~|1#}{:|, |,}{1|10|~|1#}{-1#|f.|}
{Gen|Exod.|Isa.|Isaiah|Ps.|Ps|Psalm|Jes.|Joh|John|Luke|Lk|Matt.|Mt|Mk|Rom.|Röm|Job|Joel|Gal.|Col.|Phil.|Lev.|Is} {1|10|~|1#}{:|, |,}{1|10|~|1#}{-1#|–11|}
{Il.|Od.|Aen.|Ov. Met.|Hor. Carm.|Liv.|Plin. N.H.|Cic. Off.|Iliad|Odyssey} {<roman>|<small roman>|1|10}{.|, }{~|~#|10|1##}
{Ibid.|ibid.|Id.|op. cit.|loc. cit.|Cf.|cf.|Vgl.|vgl.|See|siehe|s.|Siehe|Vide}{, |: | }{p. |pp. |S. |I, |II, |l. |vol. I, |}{~#|10|1##|11|~0}{f.|ff.|–1#|, n. 1|}{.|}
{1|~|1#|10|11|2#}{st|nd|rd|th|er|re|e|è|º|ª|°|o|a|ème|-й|-го|.} {<Word>|<word>|Edition|Aufl.|Auflage|ed.|édition|floor|century|place|prize|edición|arr.|grade|class}
§ {~|~#|1##|10|11} {I|II|III|IV}{ Nr. ~| S. 1| 1|}{ BGB| HGB| StGB|}
{Pl.|pl.|Tab.|Taf.|Fig.|Abb.} {I|II|III|IV|~|1|10}{,|;|.|}
{fol.|f.|ff.|Bl.} {~|1|10|~#}{r|v|}{,|.|–~#r|}
{l.|ll.|Z.|v.|vv.|col.|cols.|lin.|ll.|l.|1.} {~|1|10|~#|~#a|1##|10–1#|~#–~#|1–10}{,|;|.|}
{ACT|Act|AKT|Akt|ACTE|Acte|ATTO|ДЕЙСТВИЕ} {I|II|III|IV|V|1}{.|,|:|} {SCENE|Scene|Szene|Scène|Scena} {I|II|III|1|2|~}{.|}
<Name> {I|II|III|IV|V|VI}{.|,|;|)|’s| of| and| et| und| y| von| van} {<word>|<Name>}
{Kings|Queens|Popes|Könige|rois|reyes|kings|Kaiser|emperor|Kaiser|king|King|Queen|roi|rey|re|koning|kung|König|Pope|Papst|pape|król|král|цар|король} <Name> {I|I|II|III|IV|V|VIII}{.|,|}
{Title|Part|Chapter|Schedule|Group|Category|Tier|Phase|Annex|Exhibit|Table|Form|Sched.|Ex.|Class|Person|Schedule} {I|II|III|I-A|I-B|II-A|1|10|I, II|l}{.|,| of| and| to|:|} {<word>|the <word>|}
<roman>{-|–|/| - | – }<roman>
{vol.|Vol.|Bd.|t.} {I|II|1|~}{/|, |–|-}{I|II|1|~|10}, {p.|S.|no.|Nr.} {~#|1|10#}
{phase|Phase|type|Type|Typ|part|class|grade|stage|tier|zone|level}-{I|II|III|1|0}{,|.| <word>|})"},
    {"names",
     uR"(<initials> <Name>
<initials> <Name>
<initials> <Name>
<Name>, <initials>
<Name>, <initials>{;|, &| and| et| und} <Name>, <initials>
<Name> <initials>{,|;|} <Name> <initials>
<Name> <Name>
<Name> <Name>
<Name> ^. <Name>
{Mr|Mrs|Ms|Dr|Dr.|Mr.|Mrs.|Prof.|Sir|Lord|Lady|Herr|Frau|M.|Mme|Mlle|Sig.|Sr.|Sra.|Don|Herrn|Hr.|pan|Pan|г-н|Ing.|Dipl.-Ing.|mgr|Mag.|St.|Capt.|Col.|Lt.|Lt. Col.|Lieut.} {<initials> |}<Name>
<NAME> <NAME>
<NAME>, {<NAME>|<initials>|<Name>}
<NAME> {^.|} <NAME>{ II| III| JR.|}
<Name> {&|und|and|et|y|e|i|en|og|och} <Name>{ {Ltd|Ltd.|LLC|Inc.|GmbH|AG|KG|OHG|Co.|Co. KG|S.A.|S.r.l.|SARL|S.p.A.|B.V.|AB|AS|A/S|Oy|ApS|Sp. z o.o.|s.r.o.|d.o.o.|Kft.|Bros.|Sons|plc|LLP|SIA|UAB|OÜ|SL|S.L.|Lda.}|}
<Name> {Ltd|Ltd.|LLC|Inc.|GmbH|AG|KG|OHG|S.A.|S.r.l.|SARL|S.p.A.|B.V.|AB|AS|A/S|Oy|ApS|Sp. z o.o.|s.r.o.|d.o.o.|Kft.|plc|SIA|UAB|OÜ|S.L.|Lda.|Ltda|Pte Ltd|Pty Ltd|Co., Ltd.}
<NAME> {LTD|LLC|INC|GMBH|AG|PTE LTD|CO|BROS|& CO|& SONS|SOLUTIONS|HOTEL|HOLDING|S.R.L.|S.A.|OIL|TOOLS|LOGISTICS}
{ООО|ОАО|ЗАО|АО|ПАО|ТОВ|ИП|ООД|ЕООД|ΑΕ|ΟΕ|ΕΠΕ} {«|"|}<Name>{»|"|}
{<acronym>|<acronym>|<acronym>|^^^|^^^^|^^} {<Word>|<word>|<acronym>|}
<acronym>
<acronym>
<acronym>{-<Word>|-<word>|s|'s|/<acronym>|, <acronym>| 10| 1}
{O'|Mc|Mac|D'|d'|L'|l'|Al-|al-|El |Il |Lo |Di |De |Van |van der |von |Le |La |Los |Las |O. |I. }<Name>
{L'|l'|L'|l'|un'|all'|dell'|nell'|sull'|d'|qu'|s'|n'|j'|J'|I'll |I'd |I'm |I've |I |it'll |he'll |we'll }{<word>|<Word>|<Name>}
{Il|I|Gli|Lo|La|Las|Los|El|Le|Les|Al} {<word>|<Name>|<Word>}
{wt|wife|son|daughter|Sohn|fils|née|geb.|Mgr} <Name> <Name>, {b.|*|geb.|né|†|aged} {<year>|~#|10}
{Fr|Sr|Br|Hl|hl|St|Ste}. <Name>{ I.| II.|}
{L|O|I} {o|l|i} {n|l|g} {d|e|i} {o|n|l} {n|r|l}
{^ ^ ^ ^ ^|O L I V E R|T O T A L|M I L A N O|I N D E X|B O L O G N A|L O N D O N|V O L U M E|C O N T I}
{#|@}{AI|IO|OOTD|IoT|IT|LOL|<part>|<Word><Word>|ootd|oil|io|<WORD>}
{AI|IT|IoT|IO|OI|IP|ID|HI|OLED|I.T.|O.K.|A.I.|I.D.|U.I.|E.&O.E.|E. & O. E.|E&OE|N.I.|L.O.|O.I.|I.O.U.} {<word>|<Word>|<word> <word>}
{SINGAPORE|DUBAI|MUMBAI|CHENNAI|BANGALORE|COLOMBO|NAIROBI|MANILA|TOKYO|OSAKA|SEOUL|HANOI|KYOTO|TAIPEI|MIAMI|CHICAGO|ORLANDO|TORONTO|LAGOS|ACCRA|LIMA|BOGOTÁ|QUITO|SÃO PAULO|RIO DE JANEIRO|LA PAZ|DOHA|OMAN|BAHRAIN|HAWAII|ILLINOIS|OHIO|TORINO|NAPOLI|ROMA|MALLORCA|OSLO|HELSINKI|TALLINN|LYON|KÖLN|WIEN|LODZ|WROCŁAW|BRNO|OLOMOUC|SOFIA|BUCUREȘTI} {#####|1####|10##|~###0|}
{RUE|CALLE|VIA|PIAZZA|AVENIDA|ULICA|BOULEVARD} <WORD>{ ~| 1| <WORD>| I| II| ~/~| 1/1|}{,|})"},
    {"sports and games",
     uR"({0|1|2|3|~}{:|-|–| : | - }{0|1|2|3|~}{ ({0|1|2}{:|-|–}{0|1|2}){ n.V.| a.e.t.|}|}
{<Name>|<city>|1. FC <city>|FC <Name>|<acronym>|<Name> {United|City|Town|BK|IF|IL|SC|SV}}{ - | – | v | vs | vs. | }{<Name>|<city>|1. FC <city>|FC <Name>|SV <Name>} {0|1|2|~}{:|-|–}{0|1|2|~}
{6|7|4|3|1|0|2}-{6|7|4|3|1|0|2}, {6|7|4|3|1|0|2}-{6|7|4|3|1|0|2}{, 1{0|1}-~|}
{1|2|3|~|10|11|1#}. <Name>{ <Name>|} {~#|10|1##|0|1|~0} {<n>|0|1|10|~:~|}
{10|~|~#}.{0|#}{0|#}{ s| sec|}
{1|2|~}:{0|1|2|3|4|5}#.{0|#}#{ min|}
{1|~|10|~0|~|100|110|400|~00|10 000|10,000}{ m|m| km|K| m hurdles| m freestyle|-Meter-Lauf| m:}
{1|~|1#}. {e4|d4|Nf3|c4|O-O|O-O-O|Bb5|Nc3|Qxd1|Rd1|Re1+|0-0|Bxf1|Kxf1|Qb1} {e5|d5|O-O|Nf6|Nc6|Bb4|Qd1|Re1|1-0|0-1|a1=Q|O-O-O}
{O-O|O-O-O|1-0|0-1|½-½|1/2-1/2}
{Runde|Round|Spieltag|Match|Game|Heat|Lauf|Gruppe|Group|Lane|Bahn|Set|Inning|Week|Tag|Day|Platz|Track|TRACK|Disc|CD|Side|Folge|Episode|Season|Level|Lesson|Lektion|Unit|Übung|Exercise|Ex.|Aufgabe|Question|Q|Frage|Step|Schritt} {~|~#|10|1|11|01|<roman>|0~|1#|101}{:|.|)|}
{0|}~{.| |. } {<Word> <word>|<Name>|<Word> <Word> <Word>} {~|0~}:{0|1|2|3|4|5}#
{W|L|D|T|G|P|GP|Pts|PTS|AB|R|H|HR|RBI|BB|SO|AVG|ERA|IP} {~#|10|0|1|.###|~.##|~|1#} {~#|10|0|1|.###|~}
{C|D|E|F|G|A|B|H}{ major| minor|-Dur|-Moll|-dur| Dur|m|7|maj7|#|}{ {C|D|E|F|G|A|B}{m|7|}|}{ {C|D|E|F|G|A|B}{m|7|}|}
{do|re|mi|fa|sol|la|si} {do|re|mi|fa|sol|la|si} {do|re|mi|fa|sol|la|si})"},
    {"forms",
     uR"({Our ref|Your ref|Unser Zeichen|Ihr Zeichen|N/Réf.|V/Réf.}{.|:|} {^^|^^^}/{^^|``}{/<figures>|}
{A|B|AB|O|O}{+|-|−| Rh+| Rh-| neg.| pos.}{,|.|}
{RR|BP|TA} 1{0|1|2|3}{0|5}/{60|70|80|100|110}{ mmHg|}
{Name|Surname|First name|Address|Date|Date of birth|Place|Phone|Title|Company|Street|City|Country|Nationality|Order|Item|Description|Qty|Quantity|Price|Unit price|Amount|Total|Page|Sheet|Invoice|Subject|Re|From|To|Cc|Due|Terms|Notes|Signature|Status|Model|Colour|Color|Size|Weight|Volume|Location|Floor|ZIP|Postal code|ID|Job No.|File|Version|Author|Details|Email}{:|:| :|} {<word>|<Word>|<Name>|<Name> <Name>|<figures>|<n>|<code letter><figures>|<city>|~#|1|10|0|-|I|II|<day2>/<mm>/20##|yes|no|N/A|Yes|No|O|OK}
{Name|Vorname|Datum|Ort|Straße|Betrag|Menge|Preis|Einzelpreis|Gesamtpreis|Position|Pos.|Bezeichnung|Seite|Blatt|Artikel|Anzahl|Stück|Telefon|Kunde|Betreff|Zahlbar bis|Geburtsdatum|Nom|Prénom|Lieu|Adresse|Montant|Quantité|Désignation|Prix|Objet|Nombre|Apellidos|Fecha|Importe|Cantidad|Descripción|Precio|Cognome|Nome|Data|Luogo|Importo|Quantità|Prezzo|Oggetto|Naam|Datum|Aantal|Bedrag|Omschrijving|Imię|Nazwisko|Ilość|Cena|Kwota|Jméno|Počet|Фамилия|Имя|Дата|Адрес|Кол-во|Цена|Сумма|Прізвище|Кількість|Όνομα|Ημερομηνία|Ποσό|Adı|Soyadı|Tarih|Tutar|Miktar}{:|:| :|} {<word>|<Word>|<Name>|<Name> <Name>|<figures>|<n>|<comma sum>|<city>|~#|1|10|0|-|I|<day2>.<mm>.20##}
{~|1|10|1#|0} {<Word>|<Word> <word>|<WORD>|<WORD> <WORD>} {<sum>|<comma sum>} {<sum>|<comma sum>|}
<figures> {<Word>|<Word> <word>|<WORD>|<WORD> <WORD>|<letters><figures>} {~|1|10|1#} {<sum>|<comma sum>} {<sum>|<comma sum>|}
{<WORD>|<WORD> <WORD>|<WORD> <WORD> <WORD>} {~##G|~00ML|1L|10PK|1KG|~#G|~X~|1.0L|0.5L|100G|XL|} {<sum>|~|1}{ <sum>|}
{<WORD>|<WORD> <WORD>} {<sum>|<n>|<comma sum>}
{~|1|2|10} {X|x|@|*} {<WORD>|<WORD> <WORD>|<sum>} {<sum>|}
{1|2|3|10|11|~}{.|)|} {<WORD>|<Word>|<Word> <word>} {<sum>|<n>|}
{Page|page|Seite|Sheet|Page|Pagina|Página|strona|Strana|Стр.|стр.|PAGE|Σελ.|Side|Sida|Sivu} {1|~|~#|10|11|1#}{ of | von | / |/| de | di | sur |}{1|~|~#|10|11|1#|}
{-|–|—} {~|~#|10|11|1##} {-|–|—}
{~|~#|1#|10|1##|10#|11}{ | · |  }{<Word> <Word>|<WORD> <WORD>|THE <WORD>|<WORD> <WORD> <WORD>|<Name>}
{<Word> <Word>|<WORD> <WORD>|THE <WORD>|<WORD> <WORD> <WORD>|<Name>|<WORD>}{ | · }{~|~#|1#|10|1##|10#|11}
<WORD> <WORD>
<WORD> <WORD> <WORD>
<WORD> {OF|OF THE|AND|TO|DE|DI|UND|DER|ET|FOR|IN|ON|DO|IL|LO|I|O} <WORD>
<WORD>{.|:|!|}
{CHAPTER|BOOK|PART|CAPITOLO|KAPITEL|LIVRE|LIBRO|ACT|SECTION|РОЗДІЛ|ГЛАВА|ROZDZIAŁ|CAPÍTULO|CHAPITRE} {<roman>|~|10|1#|ONE|1}{.|} {<WORD>|<WORD> <WORD>|}
{(|}{a|b|c|d|e|f|g|h|i|j|k|l|m|n|o|p|l|i|o}) {<Word>|<word>|<Word> <word>|<word> <word>}
{1|10|~|1#|11|2#}{)|.|.)} {<Word>|<word>|<Word> <word>|<word> <word>|<Name>}
{1|10|~|1#}.{1|10|~|0|1#}{.{1|~|10}|}{.|} {<Word>|<Word> <word>|<WORD> <WORD>}
{•|-|–|*|o|·|☐|□|>|»} {<Word>|<word>|<Word> <word>|<n> <word>}
{<word>|<Word>}{ ...| ......| . . . .| ....|…} {~|~#|10|1##|11|1}
{Ja|Yes|Oui|Sí|Si|Tak|Да|O|0|1|On|ON|OFF|OK|I}{ / | |/}{Nein|No|Non|Nie|Нет|1|0|Off|OFF|ON|O|NO}
{I/O|O/I|0/1|1/0|ON/OFF|On/Off|I O|0 I|I 0|0 1|I-0-II|0-I-II}
{To|For|On|In|I|Of|It|If|Is|Do|So|No|Or|Oh|Only|Also|All|Oil|Old|One|Once|Olive|Open|Our|Out|Over|Own|Island|Idea|Ice|Iron|Inch|Issue|Item|Index|Illness|Illegal|Illustration} <word>{ <word>|}
I {am|have|will|was|think|<word>|do|don't|know|could|<word>}{ <word>|}{.|,|}
{and|that|if|when|as|but|what|do|did|can|should|so|which|than|because} I {am|have|will|was|think|<word>|do|would|had}
{If|When|As|But|What|Do|Did|Can|So|Where} I {am|have|will|was|think|<word>|do|would|had}
{y|o|e|i|и|і|ou|or|a} <word>
<word> {y|o|e|i|и|і|o|i|O} <word>
{O|Oh|O,} {Lord|<word>|<Name>|God|my|for|that}{,|!|}
{No.|No|NO.|Nr.|N°|Nº|n°|№|Num.|nr|#|č.|br.|sz.} {1|~|10|~#|1#|10#|11|100|~###|1,|10,}
{~|10|1#|1|20} {<word>|<Word>}
{~|10|1#|1|20} {<word>|<Word>} {~|10|1#|1|20} {<word>|<Word>}
{1|0|10|11|01|00|l|I|O|II|o}
{~|1|0|10}{ ~| 1| 0| 10| 11| ~#}{ ~| 1| 0| 10| 11| ~#}{ ~| 1| 0| 10|}
{1|1|0|10|~} {or more|or|to|of|in|per|for|and|out of|bis|von|bei|de|à|sur|av|van|z|ze|из|от|child|children|person|Person|Stück|item|items|adult|week|day|hour|year|Tag|Jahr|jour|día|mes|month|Monat} <word>{ <word>|}
{1|10|11|0|~|1#}{st|ST|th|TH|nd} {<word>|<Word>|<WORD>|Floor|floor|FLOOR|Quarter|Q|May|of}
{1|0|10|~|1#|~#}
{1|0|10|~|1#|~#}
{0|1}
{~|1|10|0} {<WORD>|<WORD> <WORD>|<Word>} {~|1|10|0|~#|<sum>}{ ~| 1| 0| 10| <sum>|}
{<WORD>|<Word>}{ {ITEM|COUNT|QTY|NO|NO.|GUESTS|TABLE|DISCOUNT|CHANGE|TOTAL}|} {1|0|10|~|1#}{ <WORD>| <sum>|}
{~|1#|10|1}{ |}{1/4|1/2|3/4|<fraction>} {<WORD>|<Word>|<word>}{ <sum>|}
{On|In|It|Of|If|Oh|Or|Is|I'm|I'll|I've|I'd|Isn't|Only|Once} {<word> <word>|<word>}{,|.|?|!|}
{‘|“|"|'|»|„|«|(|[}{I|I'm|I'll|I've|It|If|Oh|O|On|In|Il|Ich|Io|Je|Ik} <word>{ <word>|}{,|.|?|!|}{’|”|"|'|}
{.|!|?|,|;|:} I <word>{ <word>|}
<word>{,|.|;|!|?|’|”} {I|I|I'm|I'll|I've|I'd|O|if I|as I} <word>
<word> {I|I|l|o|O|e|y|a|i} <word>)"},
};

}  // namespace

std::span<const PatternTopic> pattern_fields() { return fields; }
std::span<const PatternTopic> pattern_topics() { return topics; }

}  // namespace zelk::training
