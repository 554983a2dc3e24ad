<?xml version="1.0" encoding="UTF-8"?>
<!-- The flat view of a log: one line after the other in the order of the run, with all output to be seen. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:include href="LogPage.xsl"/>

  <xsl:template name="rows">
    <xsl:for-each select="//actionlist | //action[$ErrorsOnly != '1' or @status='6' or @status='7']">
      <details id="{generate-id()}" open="" style="--depth: {count(ancestor::*) - 1}">
        <xsl:attribute name="class">row flat<xsl:choose>
          <xsl:when test="self::actionlist"> list</xsl:when>
          <xsl:otherwise><xsl:call-template name="state"/></xsl:otherwise>
        </xsl:choose><xsl:if test="$IncludeOutput != '1' or not(message or messagegroup)"> leaf</xsl:if></xsl:attribute>
        <xsl:call-template name="line"/>
        <xsl:call-template name="output"/>
      </details>
    </xsl:for-each>
  </xsl:template>
</xsl:stylesheet>
