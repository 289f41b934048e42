/*
 * Declares a lazily loaded counterpart for each libcurl function that it lists, under the same
 * name in this namespace. Code in kivo::http can thus call them as usual, without linking to the
 * library.
 */
#pragma once

#include "platform/LazyFunction.h"

#include <curl/curl.h>

// libcurl depends on thirty other libraries, so it is only loaded for the first transfer.

namespace kivo::http {

// The signature comes from curl.h and the symbol from the macro's argument, so they cannot drift
// apart. A function missing from this list would resolve to the global one and need linking.
#define KIVO_CURL(name)                                                                                                \
    inline constinit platform::LazyFunction<decltype(::name)> name { "libcurl.so.4", #name }
KIVO_CURL(curl_easy_cleanup);
KIVO_CURL(curl_easy_getinfo);
KIVO_CURL(curl_easy_init);
KIVO_CURL(curl_easy_setopt);
KIVO_CURL(curl_easy_strerror);
KIVO_CURL(curl_free);
KIVO_CURL(curl_global_init);
KIVO_CURL(curl_multi_add_handle);
KIVO_CURL(curl_multi_cleanup);
KIVO_CURL(curl_multi_info_read);
KIVO_CURL(curl_multi_init);
KIVO_CURL(curl_multi_perform);
KIVO_CURL(curl_multi_poll);
KIVO_CURL(curl_multi_remove_handle);
KIVO_CURL(curl_multi_wakeup);
KIVO_CURL(curl_share_init);
KIVO_CURL(curl_share_setopt);
KIVO_CURL(curl_slist_append);
KIVO_CURL(curl_slist_free_all);
KIVO_CURL(curl_url);
KIVO_CURL(curl_url_cleanup);
KIVO_CURL(curl_url_get);
KIVO_CURL(curl_url_set);
#undef KIVO_CURL

} // namespace kivo::http
