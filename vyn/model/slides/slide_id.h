#pragma once
#include <cstdint>

/// What a slide container holds. Notes pages have ids of their category, but each belongs to its slide.
enum SlideCategory : int32_t {
    CategoryMaster = 2,
    CategoryNotesPage = 3,
    CategoryHandoutMaster = 4,
    CategoryNotesMaster = 5,
    CategoryLayout = 8, ///< of all masters, in one list
    CategorySlide = 9,
    CategoryNotesText = 13, ///< a view of the document
};

/// Slide ids: the category in bits 24 to 27, a number below.
constexpr uint32_t SlideNumberMask = 0xFFFFFF;

constexpr int slideCategoryOf(int32_t id)
{
    return id >> 24 & 0xF;
}
constexpr int32_t makeSlideId(int category, uint32_t number)
{
    return static_cast<int32_t>(static_cast<uint32_t>(category & 0xF) << 24 | (number & SlideNumberMask));
}
