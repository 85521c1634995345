#pragma once

// What the screens on the way into a book and out of it have in common.

#include <string>
#include <vector>

#include "engine/ui/Image.h"
#include "ui/EUIPanel.h"

class BookInformation;
class ItemLabel;
class RenewableAsset;
enum class ExitOPStyle : int;

namespace BookScreens {

// With the sound of a closing button.
void Close(UI::EUIPanel panel);
// Back to the home screen, where `nextBook` is offered, if there is one.
void LeaveBook(ExitOPStyle style, const std::string& nextBook);
// False when the reader has too few, and was told so.
bool CheckTickets(int price);
// With book tickets; the reply leads into it.
void BuyChapter(const std::string& bookID, int chapterID, int price);
// `alternate`: every second label has the second look.
void ShowCategories(const BookInformation& book, const std::vector<engine::Ref<ItemLabel>>& labels, bool alternate);
// From now on `copy` shows whatever `picture` shows: the blurred ground behind a cover.
void Mirror(RenewableAsset& picture, engine::Image& copy);

}  // namespace BookScreens
