/*
 * Checks that a damaged list gives back its readable items and that the damaged text is put aside
 * before anything overwrites it.
 */
#include "core/JsonFile.h"

#include <gtest/gtest.h>

#include "core/TemporaryFolder.h"

using core::Files;
using core::Json;
using core::JsonFile;

namespace {

TEST(JsonFile, ADamagedOneLosesOnlyWhatIsDamagedAlsoWhenNothingCanBeWritten) {
    const TemporaryFolder folder;
    const std::string path = folder.path + "/books.json", aside = path + ".broken";
    const Json books = Json::Array({"one", "two", "three"});
    const auto read = [&] { return JsonFile::Read(path, *Files::Read(path), Json::Array()); };
    JsonFile::Write(path, books);
    EXPECT_EQ(read(), books);
    std::string damaged = *Files::Read(path);
    // This spoils the opening quotation mark of "two", so just that item is lost.
    damaged[damaged.find("two") - 1] = '?';
    Files::Write(path, damaged);

    // A filled folder under the name of the copy keeps the damaged file from being set aside.
    Files::MakeFolders(aside + "/in/the/way");
    const Json left = read();
    EXPECT_EQ(left, Json::Array({"one", "three"}));
    // Writing must fail here, or the only copy of the damaged text would be lost.
    EXPECT_ANY_THROW(JsonFile::Write(path, left));
    EXPECT_EQ(Files::Read(path), damaged);
    Files::Remove(aside);
    JsonFile::Write(path, left);
    EXPECT_EQ(Files::Read(aside), damaged);
    EXPECT_EQ(read(), left);
}

}  // namespace
