/*
 * Gives for each language the words that are added to its dictionary by hand, as one string with
 * single spaces between them. The caller splits it at the spaces and applies neither its filter
 * nor its respelling, so every word must stand here exactly as the engine spells it, with straight
 * apostrophes. Where a list runs over several literals, each but the last ends in a space, or two
 * words would fuse. The views refer to string literals and so stay valid for the whole run.
 */
#include "training/dictionary/own_words.h"

namespace zelk::training {

// The acronyms after the Greek and Cyrillic words have only letters that look Latin. Those that are in no list would
// pass for English ones.
std::u16string_view own_words(LANGUAGES language) {
  switch (language) {
    case LANGUAGES::english:
      // Abbreviations have their inner full stops but not the last one: "e.g", "U.S.A", "etc". The
      // inner ones alone would keep them from passing the filter for listed words.
      return u"a I O ah am an as at ax be by do eh go ha he hi ho if in is it lo me my no of oh on or ox so to up "
             u"us we ye Co Dr Jr Mr Ms Mt Sr St OK TV UK US EU PC ii iv vi ix xi pp cf vs kg km cm mm mg ft lb oz "
             u"e.g i.e a.m p.m U.S U.S.A A.D B.C etc viz 'tis 'twas o'er e'er ne'er hath doth";
    case LANGUAGES::french:
      // Words ending in an apostrophe are flagged as elided when they are added. Accents are
      // written out because the forms for capitals are derived: "né" also yields "ne" for upper
      // case.
      return u"a à y ô ah ai an as au bu ça ce ci de dé dû du eh en es ès et eu ex fi ha hé if il je la là le lu ma "
             u"me mi ne né ni nu oh on or os ou où pu ri sa se si su ta te té tu un va vu M MM Mme Mlle Dr St kg km "
             u"cm mm etc c' ç' d' j' l' m' n' s' t' qu' jusqu' lorsqu' puisqu' quelqu' quoiqu' presqu' t-il t-elle "
             u"t-on France Paris Europe";
    case LANGUAGES::german:
      // "daß", "muß" and the like follow the older spelling, which has "ß" where today's has "ss".
      // "Ei" and "Öl" are nouns but too short to be allowed into compounds.
      return u"ab ah am an da du eh Ei er es im in ja je ob oh Öl so um wo zu AG Dr Nr St ca kg km cm mm EU PC TV "
             u"z.B d.h u.a usw bzw daß muß mußte mußten müßte läßt bißchen gewiß wußte Schluß Fluß Einfluß";
    case LANGUAGES::spanish:
      // "éste" also yields "este" for use with a capital, but "España" yields nothing more,
      // because the ñ is kept and its other letters are plain.
      return u"a e o u y ah al as ay da de dé di eh el él en es fe ha he id ir la le lo me mi mí ni no oh oí os se "
             u"sé si sí so su te té ti tu tú un va ve vi ya yo Sr Sra Dr Ud Uds kg km cm mm etc sólo éste ésta ése "
             u"ésa España Madrid América Europa México";
    case LANGUAGES::italian:
      // No unaccented forms are derived for Italian, so "e" and "è", "si" and "sì" each need their
      // own place. The long row of forms with a final apostrophe is there to be flagged as elided.
      return u"a e è i o ad ai al ce ci da dà di dì ed ex fa fu ha ho il in io la là le li lì lo ma me mi ne né no re "
             u"sa se sé si sì so su ta te tè ti tu un va ve vi Dr Sig ecc po' c' d' l' m' n' s' t' v' un' all' dall' "
             u"dell' nell' sull' quest' quell' com' cos' dov' anch' senz' nessun' tutt' Italia Roma Europa kg km cm "
             u"mm";
    case LANGUAGES::portuguese:
    case LANGUAGES::brazilian:
      // One list serves both kinds of Portuguese. Accents are not stripped for either, so "e" and
      // "é" are both listed.
      return u"a à e é o ao as às ar aí cá da dá de dê do dó em eu fé há ia ir já lá la lo lê li má me na no nó nu os "
             u"ou pé pó se si só te ti tu um vá vê vi Sr Sra Dr etc kg km cm mm";
    case LANGUAGES::dutch:
      // "'s", "'t" and "'n" start with their apostrophe, so they are not flagged as elided, which
      // goes by the end of a word.
      return u"u af al as de en er ga ge ie ik in is ja je ma me na nu of om op pa te uw we ze zo 's 't 'n bv nr o.a "
             u"d.w.z enz kg km cm mm";
    case LANGUAGES::catalan:
      // The articles and pronouns with a final apostrophe, from "d'" to "t'", are flagged as
      // elided as in French.
      return u"a i o al be bé de el en es és et fa fi ha he hi ho ja jo la li lo ma mà me mi ne no on ós pa pi se si "
             u"sí sé so só ta te té tu un us ús va ve vi Sr Sra Dr etc d' l' m' n' s' t' kg km cm mm";
    case LANGUAGES::danish:
      // Single letters such as "ø" and "å" are words here, and would be lost to the limit on
      // length.
      return u"i ø å ad af at av bo by da de du dø ej en én er et ét få gå ha ja jo le lå må ni nu ny og om op os på "
             u"ro se så sø ti to ud vi år æg øl bl.a f.eks ca nr dvs osv kg km cm mm";
    case LANGUAGES::swedish:
      return u"i å ö av be bo by de du då dö ej en er få ge gå ha in ja ju le må ni nu ny nå oj om på ro sa se så ta "
             u"te tå ur ut vi år än är öl bl.a t.ex ca nr dvs osv kg km cm mm";
    case LANGUAGES::norwegian:
      return u"i å at av be bo by da de du dø ei en én er et få ga gi gå ha ja jo la le lå må ni ny nå og om på ro sa "
             u"se si så ta ti to ut vi år øl bl.a f.eks ca nr dvs osv kg km cm mm";
    case LANGUAGES::finnish:
      // Besides the short words this has pronouns and forms of "to be", such as "minä" and "olen",
      // which are long enough to pass the filter too.
      return u"ei en et he ja jo me ne no on se te yö ym mm ns esim jne hän minä sinä olen olet oli olin Suomi Suomen "
             u"Helsinki kg km cm";
    case LANGUAGES::polish:
      // One-letter words such as "w" and "z" are frequent prepositions in Polish.
      return u"a i o u w z aż bo by ci co da do go im iż ja ją je ku ma me mi mu my na ni no od on oś ów po są ta tą "
             u"te tę to tu ty we wy za ze że np nr ul zł dr itd itp tzw m.in kg km cm mm";
    case LANGUAGES::czech:
      return u"a i k o s u v z ač ať až by co či dá do ho já je ji jí ke ku má mě mi mu my na ne ně ni ní od on po se "
             u"si ta té ti to tu ty už ve ví vy za ze že Kč tj tzv atd např kg km cm mm";
    case LANGUAGES::slovak:
      return u"a i k o s u v z aj ak až by či čo dá do ho im ja je ju ku ma má mi mu my na ňu od on po sa si sú ta tá "
             u"ti to tu tú ty už vo vy za zo že tj tzv atď napr kg km cm mm";
    case LANGUAGES::slovenian:
      return u"a h k o s v z bi bo če da do ga go ja je ji jo ki ko le me mi mu na ne ni no ob od on oz pa po se si "
             u"so še ta te ti to tu vi za že dr št npr itd kg km cm mm";
    case LANGUAGES::croatian:
      return u"a i k o s u bi će ću da do ga ih im iz ja je ju li me mi mu na ne ni no nj od on pa po sa se si su ta "
             u"te ti to tu uz vi za dr tj npr itd kg km cm mm";
    case LANGUAGES::romanian:
      // Uses ş and ţ with cedillas, the form that listed words are converted to; a comma below
      // would make a different word. Hyphenated forms such as "s-a" count as one word.
      return u"a e i l o ai al am an ar aş au ca că ce ci cu da de ea ei el eu fi ia ii îi îl în la le li lu mă mi ne "
             u"ni nu or pe sa să se şi ta te ţi tu un va vă vi zi s-a s-au n-a n-au într dintr printr nr dl etc kg km "
             u"cm mm";
    case LANGUAGES::hungarian:
      return u"a e ő s ad az át be de el én ép ér és év ez fa fő ha hó ír is íz jó ki kő le ló ma mi mű ne nő ok ön "
             u"ők őt ró se sí só te ti új úr út Ft pl dr kb stb kg km cm mm";
    case LANGUAGES::turkish:
      // "mı", "mi", "mu" and "mü" are one question particle that follows the vowels before it. The
      // dotless ı and the i are different letters and must not be swapped.
      return u"o aç ad af ağ ak al an ar as aş at ay az bu da de ek el en et ev ey iç il in ip iş iz ki mı mi mu mü "
             u"ne ok ol on oy ön öz su şu ta te uç un üç üs ve ya ye TL Dr vb vs kg km cm mm";
    case LANGUAGES::estonian:
      return u"ei et ja ju ka ma me mu na nt öö on sa su ta te või vt nr jne kg km cm mm";
    case LANGUAGES::latvian:
      return u"ar ap es ik ir it ja jā jo ka kā ko lv ne nē no nu pa pē sī šī šo tā te to tu un uz nr utt kg km cm mm";
    case LANGUAGES::lithuanian:
      return u"į o ar aš be čia dė iš ir ją ji jį jo jų ką ko na ne nė ši šį ta tą to tu tų už nr pvz kg km cm mm";
    case LANGUAGES::greek:
      // New words need Greek letters throughout: a Latin "A" looks like "Α" but is another
      // character. "ΝΑΤΟ" is an acronym of the kind that could be read as Latin.
      return u"ή η ο αν ας δε εν εκ εξ θα κι με μη να οι σε τα τη τι το ως απ' σ' γι' μ' τ' θ' ν' κατ' παρ' επ' κ.λπ "
             u"π.χ δηλ ΑΕΙ ΑΕΚ ΑΜΚΑ ΑΟΖ ΑΤΕ ΕΒΕΑ ΕΚΑΒ ΕΚΤ ΕΟΚ ΕΡΤ ΙΚΑ ΙΟΒΕ ΚΕΚ ΚΚΕ ΚΤΕΟ ΜΚΟ ΜΜΕ ΝΑΤΟ ΟΑΕΕ ΟΑΚΑ ΟΗΕ ΟΚΕ "
             u"ΟΝΕ ΟΤΕ ΤΕΙ";
    case LANGUAGES::russian:
      // "её" also brings in "ее", since the form without dots is derived. "РТС" looks like Latin
      // "PTC", though all three letters are Cyrillic.
      return u"а в и к о с у я бы во вы да до её ей ею же за из им их ко ли мы на не ни но ну об он от по со та те то "
             u"ту ты уж ум юг ах ох см гг др т.е т.д т.п кг км мм АНО ВКС ВМС ВСУ ВТО МРОТ МРТ МТС НАСА НКО НТВ ОЕСР "
             u"РТС СМС СНТ СРО СТС ТНТ ТОО";
    case LANGUAGES::bulgarian:
      // "СССР" has the look of Latin "CCCP", and "НАТО" of "HATO".
      return u"а в е и о с у я аз ах би бе ви га ги го да до ей за из им ли ме ми му на не ни но от по са се си та те "
             u"ти то тя ум уж че ще др лв т.е напр кг км см мм АСЕАН ВАС ВВС ВКС ВМРО ВМС ВСС КАТ КНР МВР МКС МОН МОСВ "
             u"МТС НАСА НАТО НВО НЕК НСО ООН ОССЕ СМС СССР СТО ТАСС";
    case LANGUAGES::ukrainian:
      // The "і" is the Cyrillic letter, not the Latin one that looks the same.
      return u"а в є з і й о у я би бо ви де до за зі із її їй їм їх ми на не ні ну од ось по та те ти ті то ту це ці "
             u"цю ця чи ще що як ін т.д кг км см мм АТС ВВС ВСУ ВТО КНР МКС МРТ МТС НТВ НТУ ООС СМС СТС";
    case LANGUAGES::serbian:
      // Many of these are the Croatian short words in Cyrillic, such as "ће" for "će". The two
      // lists are separate, so a word added to one does not reach the other.
      return u"а и к о с у би ће ћу да до га их им из ја је ју ли ме ми му на не ни но од он па по са се си су та те "
             u"ти то ту уз ви за др тј нпр итд АТС МКС МТВ МТС ООН ТАСС";
    default:
      return u"";
  }
}

}  // namespace zelk::training
