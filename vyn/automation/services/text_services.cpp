/*
 * Offers spelling, synonyms, language guessing and the splitting of text into words and sentences
 * to add-ins and scripts. The service objects hold no data; they turn the arguments into Qt types,
 * ask the shared checker, thesaurus or text functions and pack lists into a VARIANT. Word lists
 * are reached through the spelling service, then its collection, then one object for each list.
 * Such an object finds its list anew by path when a call needs it, and its changes go through
 * change(), which refreshes the checker afterwards.
 */
#include "vyn/automation/services/text_services.h"

#include "core/base/answer.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/dirs.h"
#include "core/text/spelling/language_guess.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/spelling/thesaurus.h"
#include "core/text/words.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/automation/services/service_table.h"
#include "vyn/automation/services/value_list.h"

#include <QFile>
#include <QFileInfo>

using zbase::tv_stdptr;

namespace {

WordLists &wordLists()
{
    return SpellChecker::instance()->wordLists();
}

/// Lists come and go in dialogs, too, so an object knows its file, not its number.
class KVDictionary : public KCoreObject<vynoldapi::Dictionary> {
    Z_MAP_BEGIN(KVDictionary)
    Z_ITEM(vynoldapi::Dictionary)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const QString &path)
    {
        m_path = path;
        _Create(parent->GetApplication(), parent);
    }
    const QString &path() const { return m_path; }
    /// -1 once it is taken out.
    int number() const
    {
        // The position is searched for on every call, since it can shift when a list before it is
        // taken out: with lists A, B and C, removing A turns C from 2 into 1.
        const QVector<WordLists::List> &all = wordLists().lists();
        const auto found = std::find_if(all.begin(), all.end(), [this](const WordLists::List &list) { return list.path == m_path; });
        return found == all.end() ? -1 : int(found - all.begin());
    }

    HRESULT get_Name(BSTR *result) override { return text(result, QFileInfo(m_path).fileName()); }
    // Only the folder, with a slash at its end: for "D:/lists/own.dic" the name is "own.dic" and
    // the path "D:/lists/".
    HRESULT get_Path(BSTR *result) override { return text(result, QFileInfo(m_path).path() + QLatin1Char('/')); }
    HRESULT get_Enabled(BOOL *result) override
    {
        const int own = number();
        if (!result || own < 0)
            return result ? E_FAIL : E_INVALIDARG;
        *result = wordLists().lists()[own].enabled;
        return S_OK;
    }
    HRESULT put_Enabled(BOOL value) override
    {
        // The comma operator makes the lambda return true, so change() takes setting the flag as
        // done and goes on to refresh.
        return change([value](int own) { return wordLists().setEnabled(own, value != 0), true; });
    }
    HRESULT get_Words(VARIANT *result) override
    {
        const int own = number();
        return own < 0 ? E_FAIL : listOf(wordLists().words(own), result);
    }
    HRESULT AddWord(BSTR word) override
    {
        // Blanks around the word are cut off, and nothing but blanks is refused. DeleteWord takes
        // its word as given, so that has to match the stored one exactly.
        const QString added = bstrToQString(word).trimmed();
        return added.isEmpty() ? E_INVALIDARG : change([&](int own) { return wordLists().addWord(own, added); });
    }
    HRESULT DeleteWord(BSTR word) override
    {
        const QString removed = bstrToQString(word);
        const int own = number();
        // Tested here so that an unknown word gives E_INVALIDARG, while a refusal by removeWords
        // gives STG_E_ACCESSDENIED. A list that is gone passes this test and fails with E_FAIL in
        // change().
        if (own >= 0 && !wordLists().words(own).contains(removed))
            return E_INVALIDARG;
        return change([&](int list) { return wordLists().removeWords(list, { removed }); });
    }
    HRESULT Delete() override
    {
        // Once the list is out, number() finds nothing, so calls that need the list return E_FAIL,
        // while name and path can still be read.
        return change([](int own) { return wordLists().remove(own), true; });
    }

private:
    HRESULT text(BSTR *result, const QString &value) const
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(value);
        return S_OK;
    }
    // The callable gets the present number and returns whether it took effect. E_FAIL means that
    // the list is gone, STG_E_ACCESSDENIED that the change was refused; the checker is refreshed
    // only after success.
    template <class Change> HRESULT change(Change &&change)
    {
        const int own = number();
        if (own < 0 || !change(own))
            return own < 0 ? E_FAIL : STG_E_ACCESSDENIED;
        SpellChecker::instance()->refresh();
        return S_OK;
    }

    QString m_path;
};

class KVDictionaries : public KNumberedItems<vynoldapi::Dictionaries> {
    Z_MAP_BEGIN(KVDictionaries)
    Z_ITEM(vynoldapi::Dictionaries)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override { return number(result, wordLists().lists().size()); }
    HRESULT get_MaxCount(int32_t *result) override { return number(result, WordLists::Most); }
    HRESULT Item(int32_t index, vynoldapi::Dictionary **result) override
    {
        const QVector<WordLists::List> &all = wordLists().lists();
        if (!result || index < 1 || index > all.size())
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        auto *list = zbase::KComObject<KVDictionary>::create();
        list->init(this, all[index - 1].path);
        *result = list;
        return S_OK;
    }
    // The first list counts as the active one; with no lists at all the answer is E_FAIL.
    HRESULT get_Active(vynoldapi::Dictionary **result) override { return wordLists().lists().isEmpty() ? E_FAIL : Item(1, result); }
    HRESULT put_Active(vynoldapi::Dictionary *value) override
    {
        // Only objects of this class know their list by path, so a null or foreign object fails
        // the cast and is refused, as is a list already taken out.
        const auto *list = dynamic_cast<KVDictionary *>(value);
        if (!list || list->number() < 0)
            return E_INVALIDARG;
        wordLists().makeDefault(list->number());
        return S_OK;
    }
    HRESULT Add(BSTR path, vynoldapi::Dictionary **result) override
    {
        // NewOnly makes this fail when the file exists, so the words of an existing list are kept
        // and add() gets the file as it is.
        QFile(bstrToQString(path)).open(QFile::WriteOnly | QFile::NewOnly); // a list begins empty
        switch (wordLists().add(bstrToQString(path))) {
        case WordLists::WasThere: return STG_E_FILEALREADYEXISTS;
        case WordLists::IsNoWordList: return E_INVALIDARG;
        case WordLists::WasAdded: break;
        }
        SpellChecker::instance()->refresh();
        // The list just added is taken to be the last one, and size() is its number counted from
        // 1.
        return result ? Item(wordLists().lists().size(), result) : S_OK;
    }

private:
    static HRESULT number(int32_t *result, int value)
    {
        if (!result)
            return E_INVALIDARG;
        *result = value;
        return S_OK;
    }
};

class Spelling : public KCoreObject<vynoldapi::SpellingService> {
    Z_MAP_BEGIN(Spelling)
    Z_ITEM(vynoldapi::SpellingService)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT IsRight(BSTR word, int32_t language, BOOL *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = SpellChecker::instance()->isRight(bstrToQString(word), language);
        return S_OK;
    }
    HRESULT Suggestions(BSTR word, int32_t language, VARIANT *result) override
    {
        return listOf(SpellChecker::instance()->suggestions(bstrToQString(word), language), result);
    }
    HRESULT IgnoreAll(BSTR word) override
    {
        SpellChecker::instance()->ignoreAll(bstrToQString(word));
        return S_OK;
    }
    HRESULT get_Dictionaries(vynoldapi::Dictionaries **result) override
    {
        if (!result)
            return E_INVALIDARG;
        auto *lists = zbase::KComObject<KVDictionaries>::create();
        lists->_Create(GetApplication(), this);
        *result = lists;
        return S_OK;
    }
};

class ThesaurusService : public KCoreObject<vynoldapi::Thesaurus> {
    Z_MAP_BEGIN(ThesaurusService)
    Z_ITEM(vynoldapi::Thesaurus)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT Synonyms(BSTR word, int32_t language, VARIANT *result) override
    {
        QStringList words;
        for (const ::Thesaurus::Meaning &meaning : ::Thesaurus::instance()->meanings(bstrToQString(word), language))
            words += meaning.words;
        // Several meanings can share a word; the first place it appears is kept, so the order of
        // meanings remains.
        words.removeDuplicates();
        return listOf(words, result);
    }
};

class Guesser : public KCoreObject<vynoldapi::LanguageGuesser> {
    Z_MAP_BEGIN(Guesser)
    Z_ITEM(vynoldapi::LanguageGuesser)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT Guess(BSTR text, int32_t *result) override { return answer(result, guessLanguage(bstrToQString(text))); }
};

class Segmentation : public KCoreObject<vynoldapi::TextSegmentation> {
    Z_MAP_BEGIN(Segmentation)
    Z_ITEM(vynoldapi::TextSegmentation)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT Words(BSTR text, VARIANT *result) override { return listOf(wordsOf(bstrToQString(text)), result); }
    HRESULT Sentences(BSTR text, VARIANT *result) override { return listOf(sentencesOf(bstrToQString(text)), result); }
};

}

// The makers from here on share the signature that the service table stores, and makeService sets
// the application and the parent.
IKCoreObject *createSpellingService(IKCoreObject *parent)
{
    return makeService<Spelling>(parent);
}

IKCoreObject *createThesaurus(IKCoreObject *parent)
{
    return makeService<ThesaurusService>(parent);
}

IKCoreObject *createLanguageGuesser(IKCoreObject *parent)
{
    return makeService<Guesser>(parent);
}

IKCoreObject *createTextSegmentation(IKCoreObject *parent)
{
    return makeService<Segmentation>(parent);
}
