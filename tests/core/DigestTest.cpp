#include "core/Digest.h"

#include <gtest/gtest.h>

#include <random>

#include "core/Gzip.h"

namespace {

TEST(Digest, KnownSums) {
    EXPECT_EQ(core::Md5Text("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(core::Sha1Text("abc"), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(core::Sha256Text(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(core::Crc32("123456789"), 0xCBF43926u);
    EXPECT_EQ(core::Crc32("56789", core::Crc32("1234")), 0xCBF43926u);

    core::Digest digest(core::Digest::Kind::Md5);
    for (int round = 0; round < 2; ++round) {
        digest.Add("a");
        digest.Add("bc");
        EXPECT_EQ(core::ToHex(digest.Finish()), core::Md5Text("abc"));
    }
}

TEST(Digest, BytesAsTextAndBack) {
    const std::string bytes("\0\xFF~a", 4);
    for (std::size_t length = 0; length <= bytes.size(); ++length) {
        const std::string part = bytes.substr(0, length);
        EXPECT_EQ(core::FromBase64(core::ToBase64(part)), part);
        EXPECT_EQ(core::FromHex(core::ToHex(part)), part);
    }
    EXPECT_EQ(core::ToBase64(bytes), "AP9+YQ==");
    for (const char* text : {"AP9", "A===", "AP=+", "AP9+YQ==\n", " P9+", "AP\n+", "A-9+", "AP9*", "===="}) {
        EXPECT_EQ(core::FromBase64(text), std::nullopt) << text;
    }
    EXPECT_EQ(core::FromHex("0g"), std::nullopt);
    EXPECT_EQ(core::FromHex("0"), std::nullopt);
}

TEST(Gzip, PacksAndUnpacks) {
    std::string noise(300000, '\0');
    std::mt19937 random(1);
    for (char& each : noise) each = static_cast<char>(random());
    for (const std::string& data : {std::string(), std::string("{}"), std::string(5000000, 'x'), noise}) {
        const std::string packed = core::Gzip(data);
        EXPECT_TRUE(core::Gunzip(packed) == data);
        EXPECT_TRUE(core::Gunzip(packed, data.size()) == data);
        EXPECT_THROW(core::Gunzip(packed.substr(0, packed.size() - 5)), std::runtime_error);
    }
    EXPECT_LT(core::Gzip(std::string(5000000, 'x')).size(), 10000u);
}

TEST(Gzip, RefusesWhatIsTooLargeOrDamaged) {
    std::string packed = core::Gzip(std::string(5000000, 'x'));
    EXPECT_THROW(core::Gunzip(packed, 4999999), std::runtime_error);
    packed[packed.size() - 6] ^= 1;  // in the checksum
    EXPECT_THROW(core::Gunzip(packed), std::runtime_error);
    EXPECT_THROW(core::Gunzip(""), std::runtime_error);
    EXPECT_THROW(core::Gunzip("{\"plain\":1}"), std::runtime_error);
}

}  // namespace
