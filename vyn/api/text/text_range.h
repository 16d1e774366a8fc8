/*
 * Declares the object that stands for a piece of text and offers to read, search, split, edit and
 * paste it. Its state is one target, and methods that answer a range make a new object for a part
 * of the same stream. The font, paragraph format and action objects are made from this target on
 * request. The methods for the clipboard are defined in a source file of their own, apart from the
 * rest.
 */
#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/api/text/text_target.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "core/api/enums.h"

/// A piece of text, which follows the edits around it. As a collection its items are its paragraphs.
class KVTextRange : public KMadeItems<vynoldapi::TextRange> {
    Z_MAP_BEGIN(KVTextRange)
    Z_ITEM(vynoldapi::TextRange)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;
    using TextRange = vynoldapi::TextRange;
    // Must come before the other members, which all rely on the target; a target that has died
    // later makes them fail instead.
    void init(IKCoreObject *parent, const TextTarget &target);

    Z_GETTER(int32_t, Count)
    Z_GETTER(int32_t, Start)
    Z_GETTER(int32_t, Length)
    Z_PROPERTY(BSTR, Text)
    Z_GETTER(BSTR, RawText)
    Z_GETTER(vynoldapi::Font *, Font)
    Z_GETTER(vynoldapi::ParagraphFormat *, ParagraphFormat)
    Z_GETTER(vynoldapi::ActionSettings *, ActionSettings)
    /// 1 to 9.
    Z_PROPERTY(int32_t, IndentLevel)
    // Counted from 1 within this range; without numbers, all.
    HRESULT Paragraphs(int32_t start, int32_t length, TextRange **result) override;
    // Numbers beyond the text are cut to it, so the result may be shorter than asked, or empty.
    HRESULT Characters(int32_t start, int32_t length, TextRange **result) override;
    // The text itself is not changed; only the answered range is narrower.
    HRESULT TrimText(TextRange **result) override;
    // The result covers just the added text and may be null if it isn't wanted; so too for
    // InsertBefore.
    HRESULT InsertAfter(BSTR text, TextRange **result) override;
    HRESULT InsertBefore(BSTR text, TextRange **result) override;
    HRESULT Delete() override;
    /// Null with S_FALSE when there is none behind the character `after`.
    HRESULT Find(BSTR findText, int32_t after, TriState matchCase, TriState wholeWords, TextRange **result) override;
    // Replaces one match, the first behind `after`. The result is required, as the found range
    // carries out the replacement; it is null with S_FALSE if nothing matches.
    HRESULT Replace(BSTR findText, BSTR replaceText, int32_t after, TriState matchCase, TriState wholeWords,
        TextRange **result) override;

    // Members answering E_NOTIMPL don't write to their output, so the caller must not read it.
    HRESULT get_BoundLeft(float *) override { return E_NOTIMPL; }
    HRESULT get_BoundTop(float *) override { return E_NOTIMPL; }
    HRESULT get_BoundWidth(float *) override { return E_NOTIMPL; }
    HRESULT get_BoundHeight(float *) override { return E_NOTIMPL; }
    HRESULT Lines(int32_t, int32_t, TextRange **) override { return E_NOTIMPL; }
    HRESULT Runs(int32_t, int32_t, TextRange **) override { return E_NOTIMPL; }
    HRESULT InsertDateTime(int32_t, TriState, TextRange **) override { return E_NOTIMPL; }
    HRESULT InsertSlideNumber(TextRange **) override { return E_NOTIMPL; }
    HRESULT InsertSymbol(BSTR, int32_t, TriState, TextRange **) override { return E_NOTIMPL; }
    HRESULT Select() override { return E_NOTIMPL; }
    // Takes the text away only if it could be copied.
    HRESULT Cut() override;
    HRESULT Copy() override;
    /// Takes the place of this range.
    HRESULT Paste(TextRange **result) override;
    HRESULT ChangeCase(int32_t) override { return E_NOTIMPL; }
    HRESULT AddPeriods() override { return E_NOTIMPL; }
    HRESULT RemovePeriods() override { return E_NOTIMPL; }
    HRESULT RotatedBounds(float *, float *, float *, float *, float *, float *, float *, float *) override { return E_NOTIMPL; }
    HRESULT get_LanguageID(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_LanguageID(int32_t) override { return E_NOTIMPL; }
    // Takes 0, 7 for plain text or 8 for HTML; other types fail. Unlike Paste, it has no range to
    // answer.
    HRESULT PasteSpecial(int32_t dataType) override;

protected:
    // `index` counts from 0; the item is the paragraph with the next higher number.
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    // Defined in text_clipboard.cpp, so it can be used only there. `arguments` are handed to the
    // target's change.
    template <class... Arguments>
    HRESULT paste(const char *method, PasteMode mode, TextRange **result, const Arguments &...arguments);
    /// Positions of the stream.
    HRESULT part(int start, int length, TextRange **result);
    TextTarget m_target;
};
