#pragma once

// The pictures by which the library shows a book.

#include <set>
#include <string>

#include "BookFiles.h"
#include "BookFolder.h"
#include "Drawings.h"

namespace pack {

// Plans a job for each of the folder "pictures". `rivals` are the ids of other books that begin like this one's, whose
// pictures' names it leaves alone.
void PlanPictures(BookFolder& folder, BookFiles& files, const Drawings& drawings, const std::set<std::string>& rivals);

}  // namespace pack
