/*
 * Offers synonyms for the word at the caret and puts a chosen one in its place. LookUp() hands out
 * the word with its place, language and meanings; ReplaceSynonym() finds the word anew and
 * replaces it with the synonym in matching capitals. The object keeps nothing between the two
 * calls, so a replacement goes to wherever the caret is by then.
 */
#include "vyn/commands/review/thesaurus.h"

#include "core/base/com_object.h"
#include "core/text/spelling/thesaurus.h"
#include "vyn/api/interfaces/document_faces.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/commands/registration.h"
#include "vyn/commands/review/spelling.h"

#include <algorithm>

QString writtenLike(const QString &old, QString word)
{
    // True for an empty old word as well, so at(0) below has a character to read. HOUSE turns
    // "home" into HOME, House turns it into Home.
    if (std::none_of(old.begin(), old.end(), [](QChar letter) { return letter.isLower(); }))
        return word.toUpper();
    if (!word.isEmpty() && old.at(0).isUpper())
        word[0] = word.at(0).toUpper();
    return word;
}

namespace {

class KVynThesaurus : public IKVynThesaurus {
    Z_MAP_BEGIN(KVynThesaurus)
    Z_ITEM(IKVynThesaurus)
    Z_MAP_END
public:
    HRESULT LookUp(Word *out) override
    {
        if (!out)
            return E_INVALIDARG;
        constexpr int Longest = 48;
        const SpellChecker::Mistake found = wordAtCaret();
        *out = { found.range.start, found.range.length, found.word, found.language, {} };
        // Longer words get the same cleared result and S_FALSE as no word at all; a word without
        // meanings still gives S_OK, with an empty list.
        if (found.word.isEmpty() || found.word.size() > Longest) {
            *out = {};
            return S_FALSE;
        }
        for (const Thesaurus::Meaning &meaning : Thesaurus::instance()->meanings(found.word, found.language))
            out->meanings.push_back({ meaning.kind, meaning.words });
        return S_OK;
    }
    HRESULT ReplaceSynonym(const QString &synonym) override
    {
        const QString old = wordAtCaret().word;
        return old.isEmpty() ? E_FAIL : replaceWordAtCaret(writtenLike(old, synonym));
    }
};

}

void registerThesaurus()
{
    setDocumentService(iidOf<IKVynThesaurus>(), [](KVPresentation *, void **out) {
        return zbase::adoptPtr(zbase::KComObject<KVynThesaurus>::create())->QueryInterface(iidOf<IKVynThesaurus>(), out);
    });
}
