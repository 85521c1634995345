/*
 * Packs and unpacks whole strings with zlib. Both functions run one loop: Feed hands over the next
 * input once the last is used up, and Run lets zlib write behind what is already there and moves
 * `length` on. Gzip reserves the worst case at once, while Gunzip grows its output up to the
 * limit.
 */
#include "core/Gzip.h"

#include <zlib.h>

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace core {

namespace {

// The largest window. zlib takes the other two as additions to it: 16 writes a gzip header, 32
// accepts gzip or zlib when reading.
constexpr int windowBits = 15, gzipForm = 16, eitherForm = 32;

// The library counts in 32 bits, so long data goes through in portions.
void Feed(z_stream& stream, std::string_view& rest) {
    if (stream.avail_in) return;
    const std::size_t portion = std::min<std::size_t>(rest.size(), std::numeric_limits<uInt>::max());
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(rest.data()));
    stream.avail_in = static_cast<uInt>(portion);
    // `rest` shrinks when the data is handed over, not when it is used. Once it is empty, zlib has
    // the last portion.
    rest.remove_prefix(portion);
}

// Runs one step into the free end of `out`.
template <class Step>
int Run(z_stream& stream, std::string& out, std::size_t& length, Step step) {
    stream.next_out = reinterpret_cast<Bytef*>(out.data() + length);
    const auto room = static_cast<uInt>(std::min<std::size_t>(out.size() - length, std::numeric_limits<uInt>::max()));
    stream.avail_out = room;
    const int result = step();
    length += room - stream.avail_out;
    return result;
}

}  // namespace

std::string Gzip(std::string_view data) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, windowBits + gzipForm, 8, Z_DEFAULT_STRATEGY) != Z_OK) {
        throw std::bad_alloc();
    }
    std::string out(deflateBound(&stream, static_cast<uLong>(data.size())), '\0');
    std::size_t length = 0;
    int result = Z_OK;
    while (result == Z_OK) {
        Feed(stream, data);
        // Z_FINISH may be told as soon as the last portion is handed over, which for short data is
        // the first call.
        result = Run(stream, out, length, [&] { return ::deflate(&stream, data.empty() ? Z_FINISH : Z_NO_FLUSH); });
    }
    deflateEnd(&stream);
    if (result != Z_STREAM_END) throw std::runtime_error("the data could not be packed");
    out.resize(length);
    return out;
}

std::string Gunzip(std::string_view data, std::size_t limit) {
    z_stream stream{};
    if (inflateInit2(&stream, windowBits + eitherForm) != Z_OK) throw std::bad_alloc();
    std::string out(std::min(limit, std::max<std::size_t>(4 * data.size(), 1024)), '\0');
    std::size_t length = 0;
    int result = Z_OK;
    const char* fault = nullptr;
    while (!fault && result != Z_STREAM_END) {
        // With a limit of 1000 the buffer stops at 1001 bytes: exactly 1000 pass, and one more
        // makes `length` exceed the limit. The 1 added to the double lets an empty buffer grow.
        if (length == out.size())
            out.resize(std::min(limit + 1, 2 * out.size() + 1));  // one more shows what is too long
        Feed(stream, data);
        result = Run(stream, out, length, [&] { return ::inflate(&stream, Z_NO_FLUSH); });
        if (length > limit) {
            fault = "the packed data is larger than it may be";
        } else if (result == Z_BUF_ERROR || (result == Z_OK && !stream.avail_in && data.empty() && stream.avail_out)) {
            // Room is left and no input is, yet the stream has not ended.
            fault = "the packed data is cut short";
        } else if (result != Z_OK && result != Z_STREAM_END) {
            fault = "the packed data is damaged";
        }
    }
    // Faults are thrown after this, so that zlib's memory is freed in each case.
    inflateEnd(&stream);
    if (fault) throw std::runtime_error(fault);
    out.resize(length);
    return out;
}

}  // namespace core
