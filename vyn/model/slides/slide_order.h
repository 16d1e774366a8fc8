#pragma once
#include "core/base/types.h"

#include <vector>

struct IMaster;
struct IPresentation;
struct ISection;
struct ISections;
struct ISlide;
struct ISlideBase;

std::vector<IMaster *> mastersOf(IPresentation *presentation);
std::vector<ISlide *> slidesOf(IPresentation *presentation);
/// Among all slides, from 0.
int indexOf(ISlide *slide);
/// Sorts slides and notes pages as the document has their slides; others and repeated ones go.
std::vector<ISlide *> slidesInOrder(const std::vector<ISlideBase *> &pages);
/// Puts the slides next to each other, the first one at the position, from 0. They come in the order of the document.
/// S_FALSE when they stand there already.
HRESULT moveSlides(const std::vector<ISlide *> &slides, int position);
/// The same within a section, behind so many of its other slides.
HRESULT moveSlidesToSection(const std::vector<ISlide *> &slides, ISections *sections, ISection *section, int place);
/// Slides that came before all others join the section of the one behind them, which empty sections may stand before.
void joinSectionBehind(const std::vector<ISlide *> &slides);
