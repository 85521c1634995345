/*
 * Posts one line of words to a control address over HTTP and hands back the body of the reply,
 * blocking the caller until it is there.
 */
#include "net/ServerControl.h"

#include <curl/curl.h>
#include <fmt/core.h>

#include <memory>
#include <stdexcept>

std::string TellServer(const std::string& controlAddress, const std::string& words) {
    const std::unique_ptr<CURL, void (*)(CURL*)> request(curl_easy_init(), &curl_easy_cleanup);
    std::string answer;
    curl_easy_setopt(request.get(), CURLOPT_URL, controlAddress.c_str());
    curl_easy_setopt(request.get(), CURLOPT_PROTOCOLS_STR, "http");
    curl_easy_setopt(request.get(), CURLOPT_POSTFIELDSIZE, static_cast<long>(words.size()));
    // curl keeps only the pointer, so `words` has to live until the transfer is over, which it
    // does within this call.
    curl_easy_setopt(request.get(), CURLOPT_POSTFIELDS, words.c_str());
    curl_easy_setopt(request.get(), CURLOPT_TIMEOUT, 60L);
    curl_easy_setopt(request.get(), CURLOPT_PROXY, "");  // it is always on this machine
    curl_easy_setopt(request.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(request.get(), CURLOPT_WRITEDATA, &answer);
    curl_easy_setopt(
        request.get(), CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, std::string* to) {
            // Curl may deliver the body in several pieces. A return value other than `size` would
            // abort the transfer.
            to->append(data, size);
            return size;
        });
    const CURLcode result = curl_easy_perform(request.get());
    // Stays 0 when no response comes at all, so a failed connection ends in the exception too,
    // with curl's own text.
    long status = 0;
    curl_easy_getinfo(request.get(), CURLINFO_RESPONSE_CODE, &status);
    if (result != CURLE_OK) answer = curl_easy_strerror(result);
    if (status != 200) throw std::runtime_error(fmt::format("The local server refuses \"{}\": {}", words, answer));
    return answer;
}
