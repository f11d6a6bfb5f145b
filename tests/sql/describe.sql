-- A table described as mining data: with the columns that can be mined, in their order.
CREATE TABLE T (A INTEGER, B VARCHAR(20));
CALL qrv_spgetMiningData('T', ?);
CALL qrv_spgetMiningData('.T', ?);
CREATE TABLE "R&D <'""'>" ("A""&" LONG VARCHAR, PICTURE BLOB(100), "when" TIMESTAMP, PRICE DECIMAL(7,2));
CALL qrv_spgetMiningData('R&D <''"''>', ?);
-- Tabs and line ends come back from a reader of XML, and a wide blank at the end is a part of the name.
CREATE TABLE "WIDE" (A INTEGER);
CREATE TABLE "WIDE　" ("A　" INTEGER, "TWO
LINES	LONG" INTEGER);
CALL qrv_spgetMiningData('WIDE　', ?);

CALL qrv_spgetMiningData(NULL, ?);
CALL qrv_spgetMiningData('SHOP.NOWHERE', ?);
CREATE TABLE PICTURES (PICTURE BLOB(100));
CALL qrv_spgetMiningData('PICTURES', ?);
