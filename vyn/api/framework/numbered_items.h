/*
 * Makes items through the collection's own Item, whether that takes a number or a VARIANT; the
 * type of its parameter picks the makeBy overload. Index 0 becomes number 1.
 */
#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"

/// A collection whose items are those that scripts get from Item, by a number from 1.
template <class Collection>
class KNumberedItems : public KMadeItems<Collection> {
protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return makeBy(&Collection::Item, index + 1, out); }

private:
    // Home is deduced, as Item may be declared in a base of Collection.
    template <class Home, class Item> HRESULT makeBy(HRESULT (Home::*find)(int32_t, Item **), int number, IKCoreObject **out)
    {
        // An Item ** can't pass as IKCoreObject **, hence the typed local.
        Item *item = nullptr;
        const HRESULT hr = (this->*find)(number, &item);
        *out = item;
        return hr;
    }
    template <class Home, class Item> HRESULT makeBy(HRESULT (Home::*find)(VARIANT, Item **), int number, IKCoreObject **out)
    {
        Item *item = nullptr;
        const HRESULT hr = (this->*find)(KVariant(number), &item);
        *out = item;
        return hr;
    }
};
