/*
 * Checks digests, the text forms of bytes, gzip packing and AES encryption, partly against
 * well-known sums and partly by undoing what was done. Decoding text reports faults with an empty
 * optional, while Gunzip and Aes throw.
 */
#include "core/Digest.h"

#include <gtest/gtest.h>

#include <random>

#include "core/Aes.h"
#include "core/Gzip.h"

namespace {

TEST(Digest, KnownSums) {
    EXPECT_EQ(core::Md5Text("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(core::Sha256Text(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(core::Crc32("123456789"), 0xCBF43926u);
    // The second argument carries on an earlier sum, so data can be summed in pieces.
    EXPECT_EQ(core::Crc32("56789", core::Crc32("1234")), 0xCBF43926u);

    core::Digest digest(core::Digest::Kind::Md5);
    // The second round shows that Finish leaves the digest ready for new data.
    for (int round = 0; round < 2; ++round) {
        digest.Add("a");
        digest.Add("bc");
        EXPECT_EQ(core::ToHex(digest.Finish()), core::Md5Text("abc"));
    }
}

TEST(Digest, BytesAsTextAndBack) {
    // The length is given because the text starts with a zero byte, where a plain C string would
    // end.
    const std::string bytes("\0\xFF~a", 4);
    // Lengths 0 to 4 go through every amount of Base64 padding.
    for (std::size_t length = 0; length <= bytes.size(); ++length) {
        const std::string part = bytes.substr(0, length);
        EXPECT_EQ(core::FromBase64(core::ToBase64(part)), part);
        EXPECT_EQ(core::FromHex(core::ToHex(part)), part);
    }
    EXPECT_EQ(core::ToBase64(bytes), "AP9+YQ==");
    // Decoding is strict: missing or misplaced padding, white space and signs of the URL alphabet
    // are all refused.
    for (const char* text : {"AP9", "A===", "AP=+", "AP9+YQ==\n", " P9+", "AP\n+", "A-9+", "AP9*", "===="}) {
        EXPECT_EQ(core::FromBase64(text), std::nullopt) << text;
    }
    EXPECT_EQ(core::FromHex("0g"), std::nullopt);
    EXPECT_EQ(core::FromHex("0"), std::nullopt);
}

TEST(Gzip, PacksAndUnpacks) {
    std::string noise(300000, '\0');
    // The fixed seed gives the same noise in each run; noise is the case that hardly gets smaller.
    std::mt19937 random(1);
    for (char& each : noise) each = static_cast<char>(random());
    for (const std::string& data : {std::string(), std::string("{}"), std::string(5000000, 'x'), noise}) {
        const std::string packed = core::Gzip(data);
        EXPECT_TRUE(core::Gunzip(packed) == data);
        // The limit is inclusive: data of exactly that size still passes.
        EXPECT_TRUE(core::Gunzip(packed, data.size()) == data);
        // Gzip ends with four bytes of checksum and four of length, so cutting five leaves all the
        // packed data but an incomplete end.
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

// The first block of NIST SP 800-38A, F.2.5; a second one holds the padding.
TEST(Aes, MatchesTheStandardAndRefusesWhatItDidNotMake) {
    const std::string key = *core::FromHex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4");
    const std::string start = *core::FromHex("000102030405060708090a0b0c0d0e0f");
    const std::string plain = *core::FromHex("6bc1bee22e409f96e93d7e117393172a");
    const std::string hidden = core::Aes::Encrypt(plain, key, start);
    // The padding is added even to a full block, so 16 bytes become 32.
    ASSERT_EQ(hidden.size(), 32u);
    EXPECT_EQ(core::ToHex(hidden.substr(0, 16)), "f58c4c04d6e5f1ba779eabfb5f7bfbd6");
    EXPECT_EQ(core::Aes::Decrypt(hidden, key, start), plain);
    // Twenty bytes are no whole number of 16-byte blocks.
    EXPECT_THROW(core::Aes::Decrypt(hidden.substr(0, 20), key, start), std::runtime_error);
    // A wrong key is noticed by the padding, which does not come out right.
    EXPECT_THROW(core::Aes::Decrypt(hidden, std::string(32, 'k'), start), std::runtime_error);
    EXPECT_THROW(core::Aes::Encrypt(plain, "short", start), std::runtime_error);
}

}  // namespace
