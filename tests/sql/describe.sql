-- A table described as mining data: with the columns that can be mined, in their order.
CREATE TABLE T (A INTEGER, B VARCHAR(20));
SELECT '-- A table, without a schema and with an empty one';
CALL qrv_spgetMiningData('T', ?);
CALL qrv_spgetMiningData('.T', ?);
CREATE TABLE "T.2026" (A INTEGER);
CALL qrv_spgetMiningData('.T.2026', ?);
SELECT '-- Names with the characters of XML, and a column that cannot be mined';
CREATE TABLE "R&D <'""'>" ("A""&" LONG VARCHAR, PICTURE BLOB(100), "when" TIMESTAMP, PRICE DECIMAL(7,2));
CALL qrv_spgetMiningData('R&D <''"''>', ?);
SELECT '-- Tabs and line ends come back from a reader of XML, and a wide blank at the end is a part of the name';
CREATE TABLE "WIDE" (A INTEGER);
CREATE TABLE "WIDE　" ("A　" INTEGER, "TWO
LINES	LONG" INTEGER);
CALL qrv_spgetMiningData('WIDE　', ?);

SELECT '-- No table: NULL, a name that nothing has, one without a column that can be mined';
CALL qrv_spgetMiningData(NULL, ?);
CALL qrv_spgetMiningData('SHOP.NOWHERE', ?);
CREATE TABLE PICTURES (PICTURE BLOB(100));
CALL qrv_spgetMiningData('PICTURES', ?);
