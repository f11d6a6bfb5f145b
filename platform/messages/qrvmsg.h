// The message catalog: the ICU data package "qrvmsg", to be registered with udata_setAppData.
#pragma once

extern "C" const struct QRVCatalogData qrvmsg_dat;
